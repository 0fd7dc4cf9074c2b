import { useEffect, useEffectEvent, useRef } from 'react'
import { combineLatest, filter, firstValueFrom } from 'rxjs'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { useDependency } from '../../kernel/page_context'
import { Poller } from '../../kernel/poller'
import type { Loadable } from '../../kernel/state'
import { AppLifeCycle } from '../../platform/life_cycle'
import { getRetryPauseMs } from '../../utils/retry_pause'

const pauses = { firstMs: 5000, longestMs: 2 * 60_000 }

interface RetryConditions {
  readonly connectivity: Pick<ConnectivityUseCase, 'online'>
  readonly lifeCycle: Pick<AppLifeCycle, 'state'>
  /** The number of previous retries. Each makes the next pause longer. */
  readonly retryCount: { current: number }
}

/**
 * Calls `retry` again and again, after growing pauses, until the poller is disposed. Waits while the phone is offline or
 * the app is in the background. The pause continues meanwhile: if it began anew each time, there might never be a retry
 * on a connection that comes and goes. A reconnect doesn't end the pause: if the connection always breaks during this
 * load, each retry would cause the next reconnect.
 */
export function createRetryPoller(
  retry: () => Promise<unknown>,
  { connectivity, lifeCycle, retryCount }: RetryConditions,
): Poller {
  const isPossible = combineLatest([connectivity.online.pipe(), lifeCycle.state.pipe()]).pipe(
    filter(([isOnline, state]) => isOnline && state === 'resumed'),
  )
  return new Poller(
    () => getRetryPauseMs(retryCount.current, pauses),
    async signal => {
      await firstValueFrom(isPossible)
      if (signal.aborted) return 'done'
      retryCount.current++
      await retry()
      return 'again'
    },
  )
}

/**
 * Repeats a load that has failed, until it succeeds or the page is closed or covered. Use this if a failure only disables
 * or hides something. If the page shows an error with a "Try again" button, use `useRetryWhenOnline` instead: with each of
 * these retries, the error would disappear and come back, and screen readers would announce it again. `retry` has to
 * resolve when the load has ended.
 */
export function useAutomaticRetry(status: Loadable<unknown>['status'], retry: () => Promise<unknown>): void {
  const connectivity = useDependency(ConnectivityUseCase)
  const lifeCycle = useDependency(AppLifeCycle)
  const retryCount = useRef(0)
  const tryAgain = useEffectEvent(retry)
  useEffect(() => {
    if (status === 'ready') retryCount.current = 0
    if (status !== 'failed') return
    const poller = createRetryPoller(() => tryAgain(), { connectivity, lifeCycle, retryCount })
    poller.start()
    return () => poller.dispose()
  }, [status, connectivity, lifeCycle])
}
