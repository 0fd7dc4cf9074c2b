/**
 * One request for all who ask for the same thing. A result, also a failed one, is handed out until someone asks for it
 * to be loaded `again`: that joins a request under way. Who has just changed something wants one that begins `after` that.
 */
export class KeyedLoader<K, T> {
  readonly #loads = new Map<K, { result: Promise<T>; abort: AbortController; settled: boolean }>()

  constructor(private readonly fetch: (key: K, signal: AbortSignal) => Promise<T>) {}

  load(key: K, when: 'known' | 'again' | 'after' = 'known'): Promise<T> {
    const known = this.#loads.get(key)
    if (known && (when === 'known' || (when === 'again' && !known.settled))) return known.result
    const abort = new AbortController()
    // Who waits for the former one is better served by the new one.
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
    known?.abort.abort()
    return result
  }

  /** Drops one result or all of them, and gives up requests under way. */
  forget(key?: K): void {
    const keys = key === undefined ? [...this.#loads.keys()] : [key]
    for (const each of keys) {
      const load = this.#loads.get(each)
      this.#loads.delete(each)
      load?.abort.abort()
    }
  }

  dispose(): void {
    this.forget()
  }
}
