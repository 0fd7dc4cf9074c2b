import { useEffectEvent } from 'react'
import { useDisposable } from '../kernel/page_context'
import { ServerData, type ServerDataOptions } from '../kernel/server_data'
import type { Loadable } from '../kernel/state'
import { useServerData } from './use_server_data'

/**
 * Loads data that belong to one page. Returns them with a function that reloads them. `ServerData` explains when they
 * load. The request is aborted when the page is closed or covered by another page.
 */
export function useAsyncData<T>(
  fetchData: (signal: AbortSignal) => Promise<T>,
  options?: ServerDataOptions<T>,
): readonly [Loadable<T>, () => Promise<unknown>] {
  const fetchNow = useEffectEvent(fetchData)
  const data = useDisposable(() => {
    const serverData = new ServerData(signal => fetchNow(signal), { ...options, endsWhenHidden: true })
    return { serverData, reload: () => serverData.reload(), dispose: () => serverData.dispose() }
  })
  return [useServerData(data.serverData), data.reload]
}
