import { BehaviorSubject } from 'rxjs'
import { AppFailure } from './failure'
import {
  createLoadedState,
  createLoadFailedState,
  createLoadingState,
  type Loadable,
  type ObservableValue,
} from './state'

interface PageRequest {
  /** Requests with the same key load the same data. */
  readonly key: string
}

/**
 * Loads and caches a long list in chunks, called pages here. A page that is missing in `pages` wasn't requested, or was
 * dropped. Callers that need the same page share one request. Responses that arrive after `clear` are ignored.
 */
export class PaginatedDataLoader<Request extends PageRequest, T> {
  readonly #pages = new BehaviorSubject<ReadonlyMap<string, Loadable<T>>>(new Map())
  readonly #running = new Map<string, Promise<T | undefined>>()
  #abort = new AbortController()

  constructor(private readonly fetch: (request: Request, signal: AbortSignal) => Promise<T>) {}

  get pages(): ObservableValue<ReadonlyMap<string, Loadable<T>>> {
    return this.#pages
  }

  /**
   * Resolves to the page, or to undefined if it can't be loaded; `pages` contains the reason. If `retry` is false, a
   * failed page isn't requested again.
   */
  async load(request: Request, { retry = true } = {}): Promise<T | undefined> {
    const { key } = request
    const cached = this.#pages.value.get(key)
    if (cached?.status === 'ready') return cached.data
    if (cached?.status === 'failed' && !retry) return undefined
    const running = cached && cached.status === 'loading' ? this.#running.get(key) : undefined
    if (running) return running
    return this.#start(request)
  }

  /** Reloads a page, which stays visible in the meantime, and drops the others. */
  reload(request: Request): Promise<T | undefined> {
    const current = this.#pages.value.get(request.key)
    this.#abortAll()
    this.#pages.next(new Map(current && [[request.key, current]]))
    return this.#start(request)
  }

  clear(): void {
    this.#abortAll()
    if (this.#pages.value.size > 0) this.#pages.next(new Map())
  }

  dispose(): void {
    this.#abort.abort()
    this.#pages.complete()
  }

  #abortAll(): void {
    this.#abort.abort()
    this.#abort = new AbortController()
    this.#running.clear()
  }

  #start(request: Request): Promise<T | undefined> {
    const started = this.#fetch(request)
    this.#running.set(request.key, started)
    return started
  }

  async #fetch(request: Request): Promise<T | undefined> {
    const { signal } = this.#abort
    const previous = this.#pages.value.get(request.key)
    this.#put(request.key, createLoadingState(previous))
    try {
      const data = await this.fetch(request, signal)
      if (signal.aborted) return undefined
      this.#put(request.key, createLoadedState(data))
      return data
    } catch (error) {
      if (!signal.aborted) this.#put(request.key, createLoadFailedState(AppFailure.from(error), previous))
      return undefined
    }
  }

  #put(key: string, page: Loadable<T>): void {
    this.#pages.next(new Map(this.#pages.value).set(key, page))
  }
}
