import { useCallback, useEffect, useMemo, useSyncExternalStore } from 'react'
import { useDependency } from '../kernel/page_context'
import type { ServerData } from '../kernel/server_data'
import { type Loadable, type ObservableValue, useObservableValue, withStoredData } from '../kernel/state'
import { AppLifeCycle } from '../platform/life_cycle'
import { ConnectivityUseCase } from './connectivity_use_case'

type WatchableData<T> = Pick<ServerData<T>, 'value' | 'changes' | 'watch'>

const notChosen: Loadable<never> = { status: 'loading' }

/**
 * Returns the data. While the component is visible and `isNeeded`, keeps them up to date. Pass undefined while it isn't
 * clear yet which data they are, for example until a place is chosen.
 */
export function useServerData<T>(data: WatchableData<T> | undefined, { isNeeded = true } = {}): Loadable<T> {
  useServerDataUpdates(isNeeded ? data : undefined)
  const subscribe = useCallback(
    (changed: () => void) => {
      const subscription = data?.changes.subscribe(changed)
      return () => subscription?.unsubscribe()
    },
    [data],
  )
  return useSyncExternalStore(subscribe, () => data?.value ?? notChosen)
}

/**
 * Like `useServerData` for a list that also contains the user's own changes. `request` updates the list, and the result
 * combines its state with the list.
 */
export function useStoredServerData<T>(
  request: WatchableData<unknown>,
  list: ObservableValue<T | undefined>,
): Loadable<T> {
  const state = useServerData(request)
  const stored = useObservableValue(list)
  return useMemo(() => withStoredData(state, stored), [state, stored])
}

/**
 * Keeps data up to date while the component is visible. For components that read them in another way. Pass undefined
 * while they don't need them.
 */
export function useServerDataUpdates(data: Pick<ServerData<unknown>, 'watch'> | undefined): void {
  const connectivity = useDependency(ConnectivityUseCase)
  const lifeCycle = useDependency(AppLifeCycle)
  // React also runs the cleanup function when another page covers this one.
  useEffect(() => data?.watch({ connectivity, lifeCycle }), [data, connectivity, lifeCycle])
}
