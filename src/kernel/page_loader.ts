import { BehaviorSubject } from 'rxjs'
import { AppFailure } from './failure'
import { failed, type Loadable, loading, ready, type Value } from './state'

interface PageRequest {
  /** The same for the same contents. */
  readonly key: string
}

/**
 * Loads the pages of something long one by one and keeps them. A page without an entry was never asked for. Two who ask
 * for the same page share one request; after `clear` an answer to a former question changes nothing.
 */
export class PageLoader<Request extends PageRequest, T> {
  readonly #pages = new BehaviorSubject<ReadonlyMap<string, Loadable<T>>>(new Map())
  readonly #running = new Map<string, Promise<T | undefined>>()
  #abort = new AbortController()

  constructor(private readonly fetch: (request: Request, signal: AbortSignal) => Promise<T>) {}

  get pages(): Value<ReadonlyMap<string, Loadable<T>>> {
    return this.#pages
  }

  /**
   * The page's contents, or nothing when it can't be had; `pages` says why. A page that failed is asked for again,
   * unless nobody meant to: swiping past it is no such wish.
   */
  async load(request: Request, { retry = true } = {}): Promise<T | undefined> {
    const { key } = request
    const known = this.#pages.value.get(key)
    if (known?.status === 'ready') return known.data
    if (known?.status === 'failed' && !retry) return undefined
    const running = known && known.status === 'loading' ? this.#running.get(key) : undefined
    if (running) return running
    return this.#start(request)
  }

  /** Loads a page anew, which stays in sight meanwhile, and forgets the others. */
  renew(request: Request): Promise<T | undefined> {
    const former = this.#pages.value.get(request.key)
    this.#giveUp()
    this.#pages.next(new Map(former && [[request.key, former]]))
    return this.#start(request)
  }

  /** Forgets all pages and gives up the requests for them. */
  clear(): void {
    this.#giveUp()
    if (this.#pages.value.size > 0) this.#pages.next(new Map())
  }

  dispose(): void {
    this.#abort.abort()
    this.#pages.complete()
  }

  #giveUp(): void {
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
    const former = this.#pages.value.get(request.key)
    this.#put(request.key, loading(former))
    try {
      const data = await this.fetch(request, signal)
      if (signal.aborted) return undefined
      this.#put(request.key, ready(data))
      return data
    } catch (error) {
      if (!signal.aborted) this.#put(request.key, failed(AppFailure.from(error), former))
      return undefined
    }
  }

  #put(key: string, page: Loadable<T>): void {
    this.#pages.next(new Map(this.#pages.value).set(key, page))
  }
}
