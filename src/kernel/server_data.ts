import { BehaviorSubject, combineLatest, filter, first, merge, type Observable, Subscription, skip, timer } from 'rxjs'
import type { AppLifeCycle } from '../platform/life_cycle'
import { getRetryPauseMs } from '../utils/retry_pause'
import { getMillisecondsSince } from './clock'
import { AppFailure } from './failure'
import {
  createLoadedState,
  createLoadFailedState,
  createLoadingState,
  type Loadable,
  type LoadResult,
  type ObservableValue,
} from './state'

/** What the automatic loads depend on, besides the components that watch the data. */
export interface LoadingConditions {
  readonly lifeCycle: Pick<AppLifeCycle, 'state'>
  readonly connectivity: {
    readonly online: ObservableValue<boolean>
    /** Emits when the app is back online. */
    readonly reconnects: Observable<'afterInterruption' | 'afterOutage'>
  }
}

export interface ServerDataOptions<T> {
  /** Shown until the first response. */
  readonly initial?: T | undefined
  /**
   * For how long the data needn't be loaded again. By default only for a moment, since a second phone may have changed
   * them. `Infinity` if they must never change by themselves, such as a price.
   */
  readonly freshForMs?: number
  /**
   * Whether the request is aborted when no visible component watches the data any more. For data of a single page: the
   * user may change the same thing on the page above, and a late response would bring the old data back.
   */
  readonly endsWhenHidden?: boolean
  /**
   * Called when an error appears, but not when an automatic retry fails again, nor if the request was canceled, for
   * example by a sign-out.
   */
  readonly onError?: (failure: AppFailure) => void
}

interface Request<T> {
  readonly startedAt: number
  readonly abort: AbortController
  readonly result: Promise<LoadResult<T>>
  isRunning: boolean
  /** Whether the data have changed since the request started, so that the response may be outdated. */
  isOutdated: boolean
}

/**
 * A component that a result has replaced, for example a skeleton, often watches the same data as its successor. Within
 * this time, the successor doesn't start another request.
 */
const sameVisitMs = 3000
/**
 * New callers don't wait for a request that has been running for longer. Outdoors, connections often break without an
 * error.
 */
const joinLimitMs = 15_000
/** After a reconnect, only data that are older than this are loaded again. */
const freshAfterReconnectMs = 60_000
const retryPauses = { firstMs: 5000, longestMs: 2 * 60_000 }

/**
 * Data from the server that know when to load. A class owns them, and components read them with `useServerData`:
 *
 *   readonly tags = new ServerData(signal => this.#fetchTags(signal), { freshForMs: 60_000 })
 *
 * While a visible component does so, the data load
 * - when the page opens, and when the user returns to it or to the app, unless the data are fresh;
 * - after a reconnect, if they are older than a minute;
 * - after a failure, with growing pauses, until a request succeeds or the server refuses it.
 *
 * Meanwhile, the previous data or the error stay. All callers share one request.
 */
export class ServerData<T> {
  readonly #state: BehaviorSubject<Loadable<T>>
  /** The last request, also after its end. Undefined if it was canceled. */
  #request: Request<T> | undefined
  /** When the last request ended. Undefined if the data are missing or outdated. */
  #endedAt: number | undefined
  #watchers = 0
  #conditions: LoadingConditions | undefined
  #watching = new Subscription()
  #retry: Subscription | undefined
  /** Failures since the user came to the page. Each makes the next pause longer. */
  #failures = 0
  #isDisposed = false

  constructor(
    /**
     * Sends the request. If it changes anything besides its result, it has to call `signal.throwIfAborted()` after each
     * `await`.
     */
    private readonly fetchData: (signal: AbortSignal) => Promise<T>,
    private readonly options: ServerDataOptions<T> = {},
  ) {
    this.#state = new BehaviorSubject<Loadable<T>>({ status: 'loading', data: options.initial })
  }

  get value(): Loadable<T> {
    return this.#state.value
  }

  /** The current state and its changes, for classes. Subscribing doesn't load anything. */
  get changes(): Observable<Loadable<T>> {
    return this.#state.asObservable()
  }

  /** Loads the data unless they are fresh. Never rejects. */
  load(): Promise<LoadResult<T>> {
    const { value } = this
    const { freshForMs = sameVisitMs } = this.options
    if (value.status === 'ready' && this.#hasEndedWithin(freshForMs)) return Promise.resolve(value)
    return this.#joinOrStart()
  }

  /**
   * Loads the data even if they are fresh, and hides the previous error. Call this when the user wants the latest data.
   * They may ask again before the response, so this joins a running request. Never rejects.
   */
  refresh(): Promise<LoadResult<T>> {
    this.#hideError()
    return this.#joinOrStart()
  }

  /**
   * Starts a new request, and hides the previous error. Call this when the user taps "Try again", and after a change,
   * since the running request may return the old data. Its callers get the new result. Never rejects.
   */
  reload(): Promise<LoadResult<T>> {
    this.#hideError()
    return this.#start()
  }

  /** Shows data that the user has just changed. Cancels the running request, which may return the old data. */
  set(data: T): void {
    this.#cancel()
    this.#endedAt = Date.now()
    this.#state.next(createLoadedState(data))
  }

  /** Makes the next visit load the data. Call this when something else than the user's change has made them outdated. */
  outdate(): void {
    this.#endedAt = undefined
    if (this.#request) this.#request.isOutdated = true
  }

  /** Forgets the data, and ignores the running request. Call this when the user has changed. */
  clear(): void {
    this.#cancel()
    this.#state.next({ status: 'loading' })
  }

  /** Loads the data whenever necessary, until the returned function is called. Components call `useServerData`. */
  watch(conditions: LoadingConditions): () => void {
    if (this.#watchers++ === 0) this.#observe(conditions)
    this.#visit()
    return () => {
      if (--this.#watchers === 0) this.#stopWatching()
    }
  }

  dispose(): void {
    this.#isDisposed = true
    this.#stopWatching()
    this.#cancel()
  }

  #observe(conditions: LoadingConditions): void {
    const { lifeCycle, connectivity } = conditions
    this.#conditions = conditions
    this.#watching = lifeCycle.state.pipe(skip(1)).subscribe(state => state === 'resumed' && this.#visit())
    this.#watching.add(
      connectivity.reconnects.subscribe(() => {
        // Failed loads have their own retries.
        if (this.value.status !== 'failed' && !this.#hasEndedWithin(freshAfterReconnectMs)) void this.load()
      }),
    )
  }

  #stopWatching(): void {
    this.#conditions = undefined
    this.#watching.unsubscribe()
    this.#retry?.unsubscribe()
    if (this.options.endsWhenHidden && this.#request?.isRunning) this.#cancel()
  }

  /** Loads the data for a user who has just come to the page or to the app. */
  #visit(): void {
    if (this.#hasEndedWithin(sameVisitMs)) {
      this.#scheduleRetry()
    } else {
      this.#failures = 0
      void this.load()
    }
  }

  #hideError(): void {
    if (this.value.status === 'failed') this.#state.next(createLoadingState(this.value))
  }

  #joinOrStart(): Promise<LoadResult<T>> {
    const request = this.#request
    const canJoin = request?.isRunning && !request.isOutdated && getMillisecondsSince(request.startedAt) < joinLimitMs
    return canJoin ? request.result : this.#start()
  }

  #start(): Promise<LoadResult<T>> {
    if (this.#isDisposed) return Promise.resolve(this.#cancelledResult)
    this.#retry?.unsubscribe()
    if (this.value.status === 'ready') this.#state.next(createLoadingState(this.value))
    const previous = this.#request
    const abort = new AbortController()
    const result = this.#fetch(abort.signal)
    this.#request = { startedAt: Date.now(), abort, result, isRunning: true, isOutdated: false }
    previous?.abort.abort()
    return result
  }

  async #fetch(signal: AbortSignal): Promise<LoadResult<T>> {
    let result: LoadResult<T>
    try {
      result = createLoadedState<T>(await this.fetchData(signal))
    } catch (error) {
      result = createLoadFailedState(AppFailure.from(error), this.value)
    }
    const request = this.#request
    if (signal.aborted || !request) return request?.result ?? this.#cancelledResult
    if (result.status === 'failed' && result.error.kind === 'cancelled') {
      // The user is signing out. Their pages may still be visible for a moment, and shouldn't show an error.
      this.#cancel()
      return result
    }
    // The request has to count as ended before its result is shown, since that may open a component that loads the data.
    request.isRunning = false
    this.#endedAt = request.isOutdated ? undefined : Date.now()
    const hadError = this.value.status === 'failed'
    this.#state.next(result)
    if (result.status === 'failed') {
      if (!hadError) this.options.onError?.(result.error)
      this.#scheduleRetry()
    }
    return result
  }

  /** Repeats a failed load after a pause, as soon as the app is online and in the foreground. */
  #scheduleRetry(): void {
    const { value } = this
    const isScheduled = this.#retry?.closed === false
    if (!this.#conditions || isScheduled || value.status !== 'failed' || value.error.isRefused) return
    const { lifeCycle, connectivity } = this.#conditions
    // Only a long outage ends the pause. If each reconnect did, a retry that breaks the connection would cause the next.
    const pauseEnds = merge(
      timer(getRetryPauseMs(this.#failures++, retryPauses)),
      connectivity.reconnects.pipe(filter(kind => kind === 'afterOutage')),
    )
    const canLoad = () => connectivity.online.value && lifeCycle.state.value === 'resumed'
    this.#retry = combineLatest([pauseEnds.pipe(first()), connectivity.online.pipe(), lifeCycle.state.pipe()])
      .pipe(first(canLoad))
      .subscribe(() => void this.load())
  }

  #hasEndedWithin(durationMs: number): boolean {
    if (this.#endedAt === undefined) return false
    // `getMillisecondsSince` returns `Infinity` after a correction of the clock.
    return durationMs === Number.POSITIVE_INFINITY || getMillisecondsSince(this.#endedAt) < durationMs
  }

  #cancel(): void {
    const request = this.#request
    this.#request = undefined
    this.#endedAt = undefined
    this.#retry?.unsubscribe()
    request?.abort.abort()
  }

  get #cancelledResult(): LoadResult<T> {
    return createLoadFailedState(new AppFailure('cancelled', 'The request was canceled'), this.value)
  }
}
