/**
 * One request for all who ask for the same thing. A result, also a failed one, is handed out until someone asks for
 * it to be loaded again; who asks while a request is under way joins that.
 */
export class KeyedLoader<K, T> {
  readonly #loads = new Map<K, { result: Promise<T>; abort: AbortController; settled: boolean }>()

  constructor(private readonly fetch: (key: K, signal: AbortSignal) => Promise<T>) {}

  load(key: K, { again = false } = {}): Promise<T> {
    const known = this.#loads.get(key)
    if (known && !(again && known.settled)) return known.result
    const abort = new AbortController()
    const load = { result: this.fetch(key, abort.signal), abort, settled: false }
    const settle = () => {
      load.settled = true
    }
    load.result.then(settle, settle)
    this.#loads.set(key, load)
    return load.result
  }

  /** Drops one result or all of them, and gives up requests under way. */
  forget(key?: K): void {
    const keys = key === undefined ? [...this.#loads.keys()] : [key]
    for (const each of keys) {
      this.#loads.get(each)?.abort.abort()
      this.#loads.delete(each)
    }
  }

  dispose(): void {
    this.forget()
  }
}
