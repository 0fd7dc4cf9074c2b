import { useEffect, useEffectEvent, useRef } from 'react'
import {
  combineLatest,
  concatMap,
  defer,
  first,
  merge,
  repeat,
  type Subscription,
  skip,
  switchMap,
  tap,
  timer,
} from 'rxjs'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { useDependency } from '../../kernel/page_context'
import { type Loadable, useObservableValue } from '../../kernel/state'
import { AppLifeCycle } from '../../platform/life_cycle'
import { getRetryPauseMs } from '../../utils/retry_pause'

const pauses = { firstMs: 5000, longestMs: 5 * 60_000 }

interface RetryConditions {
  readonly connectivity: Pick<ConnectivityUseCase, 'online'>
  readonly lifeCycle: Pick<AppLifeCycle, 'state'>
  /** The number of retries after a pause. Each makes the next pause longer, but retries after a reconnect don't. */
  readonly retryCount: { current: number }
}

/**
 * Calls `retry` again and again, after growing pauses and when the connection is restored, until the subscription ends.
 * Waits while the phone is offline or the app is in the background. The pause continues meanwhile: if it began anew each
 * time, there might never be a retry on a connection that comes and goes.
 */
export function retryWithPauses(
  retry: () => Promise<unknown>,
  { connectivity, lifeCycle, retryCount }: RetryConditions,
): Subscription {
  const online = connectivity.online.pipe()
  const isPossible = combineLatest([online, lifeCycle.state.pipe()]).pipe(
    first(([isOnline, state]) => isOnline && state === 'resumed'),
  )
  const nextRetry = defer(() => {
    const reconnect = online.pipe(skip(1), first(Boolean))
    const pause = timer(getRetryPauseMs(retryCount.current, pauses))
    return merge(
      reconnect.pipe(switchMap(() => isPossible)),
      pause.pipe(
        switchMap(() => isPossible),
        tap(() => retryCount.current++),
      ),
    ).pipe(first())
  })
  return nextRetry.pipe(concatMap(retry), repeat()).subscribe()
}

/**
 * Repeats a load that has failed, until it succeeds or the page is closed or covered. Use this if a failure only disables
 * or hides something. If the page shows an error with a "Try again" button, use `useRetryWhenOnline`: otherwise, the error
 * would disappear and come back, and screen readers would announce it each time. `retry` has to resolve when the load has
 * ended, and must not reject.
 */
export function useAutomaticRetry(status: Loadable<unknown>['status'], retry: () => Promise<unknown>): void {
  const connectivity = useDependency(ConnectivityUseCase)
  const lifeCycle = useDependency(AppLifeCycle)
  const retryCount = useRef(0)
  const tryAgain = useEffectEvent(retry)
  useEffect(() => {
    if (status === 'ready') retryCount.current = 0
    if (status !== 'failed') return
    const retries = retryWithPauses(() => tryAgain(), { connectivity, lifeCycle, retryCount })
    return () => retries.unsubscribe()
  }, [status, connectivity, lifeCycle])
}

/** Loads the list of devices again if it's missing. For pages that need it, but don't show that it has failed to load. */
export function useMissingDevicesRetry(): void {
  const devices = useDependency(CamerasBloc)
  const status = useObservableValue(devices.container, ({ status, data }) => (data ? 'ready' : status))
  useAutomaticRetry(status, () => devices.refresh())
}
