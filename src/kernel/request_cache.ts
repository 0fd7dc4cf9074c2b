/**
 * Caches the latest request for each key, even if it failed. `again` reloads the data, or joins a request in flight.
 * `after` always starts a new request: use it when you have just changed the data.
 */
export class RequestCache<K, T> {
  readonly #loads = new Map<K, { result: Promise<T>; abort: AbortController; settled: boolean }>()

  constructor(private readonly fetch: (key: K, signal: AbortSignal) => Promise<T>) {}

  load(key: K, when: 'known' | 'again' | 'after' = 'known'): Promise<T> {
    const cached = this.#loads.get(key)
    if (cached && (when === 'known' || (when === 'again' && !cached.settled))) return cached.result
    const abort = new AbortController()
    // Callers that wait for a replaced request get the result of the new one.
    const result: Promise<T> = this.fetch(key, abort.signal).catch(error => {
      const newer = this.#loads.get(key)
      if (newer && newer !== load && abort.signal.aborted) return newer.result
      throw error
    })
    const load = { result, abort, settled: false }
    const settle = () => {
      load.settled = true
    }
    result.then(settle, settle)
    this.#loads.set(key, load)
    cached?.abort.abort()
    return result
  }

  /** Drops one result or all of them, and aborts their requests. */
  clear(key?: K): void {
    const keys = key === undefined ? [...this.#loads.keys()] : [key]
    for (const each of keys) {
      const load = this.#loads.get(each)
      this.#loads.delete(each)
      load?.abort.abort()
    }
  }

  dispose(): void {
    this.clear()
  }
}
