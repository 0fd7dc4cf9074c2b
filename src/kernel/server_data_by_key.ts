import { ServerData, type ServerDataOptions } from './server_data'

/** One `ServerData` for each query, such as a period of a chart. If the result depends on a filter, add it to the key. */
export class ServerDataByKey<Query, T> {
  readonly #byKey = new Map<string, ServerData<T>>()

  constructor(
    private readonly fetchData: (query: Query, signal: AbortSignal) => Promise<T>,
    private readonly keyOf: (query: Query) => string,
    private readonly options?: ServerDataOptions<T>,
  ) {}

  /** Returns the data for the query, which load when a component watches them. */
  of(query: Query): ServerData<T> {
    const key = this.keyOf(query)
    const existing = this.#byKey.get(key)
    if (existing) return existing
    const data = new ServerData(signal => this.fetchData(query, signal), this.options)
    this.#byKey.set(key, data)
    return data
  }

  dispose(): void {
    for (const data of this.#byKey.values()) data.dispose()
  }
}
