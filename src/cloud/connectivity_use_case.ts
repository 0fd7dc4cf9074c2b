import { BehaviorSubject, filter, type Observable, Subject, skip } from 'rxjs'
import { AppLogger } from '../diagnostics/app_logger'
import { getMillisecondsSince } from '../kernel/clock'
import { DisposableResources } from '../kernel/disposables'
import { provideWhileAppIsOpen } from '../kernel/scope'
import type { ObservableValue } from '../kernel/state'
import { AppLifeCycle } from '../platform/life_cycle'
import { PhoneNetworkStatus } from '../platform/network'
import { getRetryPauseMs } from '../utils/retry_pause'
import type { ServerConnectionMonitor } from './idle_timeout_fetch'

type ConnectivityFailure = 'noConnection' | 'unknownError'

/**
 * Pauses between pings, which check whether the server can be reached. The pauses are short at first, while the user
 * waits for the connection. They reach a few seconds after a minute, and half a minute after ten minutes, to save
 * battery and spare a server in trouble.
 */
const pingPauses = { firstMs: 1000, longestMs: 30_000, growth: 1.05 }
/**
 * If requests fail again within this time after a reconnect, the next ping waits longer. Otherwise, the app would keep
 * switching between online and offline when pings succeed but other requests fail.
 */
const settledMs = 15_000
/** These pauses grow to a minute. Otherwise, all open apps together would keep our server from recovering. */
const relapsePauses = { firstMs: 1000, longestMs: 60_000 }
/**
 * If our server has responded in the meantime, the connection is only weak. Then the pauses stay below 20 seconds, for
 * users who wait while it breaks again and again.
 */
const maxRelapsesAfterResponse = 3
/**
 * Timeout of a ping. Responses can take several seconds on a slow connection. Meanwhile, the app already sends
 * more pings.
 */
const pingLimitMs = 6000
const offlineAfterMs = 3000
/**
 * A shorter time without a connection counts as an interruption. A single request that always breaks the connection
 * causes one at each retry.
 */
const outageMs = 10_000

/**
 * Knows whether the server can be reached. A phone with a network may still have no internet connection, so after a
 * failed request the app counts as offline until a ping succeeds.
 */
export class ConnectivityUseCase implements ServerConnectionMonitor {
  static readonly provided = provideWhileAppIsOpen(
    get => new ConnectivityUseCase(get(PhoneNetworkStatus), get(AppLifeCycle)),
  )

  readonly #online: BehaviorSubject<boolean>
  readonly #reconnects = new Subject<'afterInterruption' | 'afterOutage'>()
  readonly #disposables = new DisposableResources()
  /** Stops the current series of pings, for example after the first response. Undefined while no pings are sent. */
  #pinging: AbortController | undefined
  #onlineSince = Number.NEGATIVE_INFINITY
  /** If the phone had no network at all, this is `-Infinity`: the connection may be a better one now. */
  #offlineSince = Number.NEGATIVE_INFINITY
  #reconnectedByResponseAt = Number.NEGATIVE_INFINITY
  #relapses = 0
  /** Whether the only sign of a lost connection is a slow response. */
  #isOnlySuspected = false
  #wasDead = true

  constructor(
    private readonly network: PhoneNetworkStatus,
    lifeCycle: Pick<AppLifeCycle, 'state'>,
  ) {
    this.#online = new BehaviorSubject(network.isUp.value)
    this.#disposables.add(network.isUp.pipe(skip(1)).subscribe(isUp => this.#networkChanged(isUp)))
    const returns = lifeCycle.state.pipe(
      skip(1),
      filter(state => state === 'resumed'),
    )
    // While the app was in the background, the pauses became long.
    this.#disposables.add(returns.subscribe(() => this.checkNow()))
    this.#disposables.add(() => this.#stopPinging())
  }

  get online(): ObservableValue<boolean> {
    return this.#online
  }

  /** Emits when the app is back online. */
  get reconnects(): Observable<'afterInterruption' | 'afterOutage'> {
    return this.#reconnects
  }

  get isOnline(): boolean {
    return this.#online.value
  }

  get lostRequests(): boolean {
    return this.#wasDead
  }

  /**
   * Whether the phone reports a network, even one without internet access. If there is no network, users are told
   * that they're offline.
   */
  get networkStatus(): ObservableValue<boolean> {
    return this.network.isUp
  }

  get hasNetwork(): boolean {
    return this.networkStatus.value
  }

  /** Call this when a request has failed without a response. */
  markOffline(): void {
    this.#isOnlySuspected = false
    if (!this.isOnline) return
    this.#goOffline()
    const isRelapse = getMillisecondsSince(this.#onlineSince) < settledMs
    this.#relapses = isRelapse ? this.#relapses + 1 : 0
    this.#ping(isRelapse ? getRetryPauseMs(this.#relapses, relapsePauses) : 0)
  }

  /** Checks with a ping whether the connection is dead. Call this when a response takes long. */
  reportSlowResponse(): void {
    if (!this.isOnline || this.#pinging || !this.hasNetwork) return
    this.#isOnlySuspected = true
    this.#ping()
    const timer = setTimeout(() => this.#goOffline(), offlineAfterMs)
    this.#whenAnswered(() => clearTimeout(timer))
  }

  /** Call this when any data arrives. It shows that the connection works, so no more pings are needed. */
  reportData(): void {
    if (this.isOnline) this.#stopPinging()
  }

  /**
   * Call this when our server has responded to a request. If the request was sent while the app counted as offline, for
   * example because the user has tapped "Try again", the app is online again. If other requests still fail, this happens
   * at most every 15 seconds.
   */
  reportServerResponse({ wasSentOffline = false } = {}): void {
    this.#relapses = Math.min(this.#relapses, maxRelapsesAfterResponse)
    if (!wasSentOffline || this.isOnline || !this.hasNetwork) return
    if (getMillisecondsSince(this.#reconnectedByResponseAt) < settledMs) return
    this.#reconnectedByResponseAt = Date.now()
    // Has the same effect as the response to a later ping: older requests count as lost, so they don't wait in vain.
    this.#onAnswer(1)
  }

  /** If the app counts as offline, pings at once. Call this when the user is waiting for the connection. */
  checkNow(): void {
    if (this.isOnline) return
    this.#isOnlySuspected = false
    this.#stopPinging()
    this.#ping()
  }

  /** Runs the action if online. Never rejects: reports a failure to `onFailure`. */
  async execute(action: () => Promise<void>, onFailure: (failure: ConnectivityFailure) => void): Promise<void> {
    if (!this.isOnline) return onFailure('noConnection')
    try {
      await action()
    } catch (error) {
      AppLogger.e('Execute failed in ConnectivityUseCase: ', error)
      onFailure('unknownError')
    }
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  #networkChanged(isUp: boolean): void {
    if (isUp) {
      if (!this.isOnline) this.#ping()
      return
    }
    this.#isOnlySuspected = false
    this.#stopPinging()
    if (this.isOnline) this.#online.next(false)
    this.#offlineSince = Number.NEGATIVE_INFINITY
  }

  #goOffline(): void {
    this.#offlineSince = Date.now()
    this.#online.next(false)
  }

  #stopPinging(): void {
    this.#pinging?.abort()
    this.#pinging = undefined
  }

  #ping(afterMs = 0): void {
    if (this.#pinging || !this.hasNetwork) return
    const pinging = new AbortController()
    this.#pinging = pinging
    const { signal } = pinging
    let timer: ReturnType<typeof setTimeout>
    signal.addEventListener('abort', () => clearTimeout(timer))
    const next = (count: number) => {
      this.#pingOnce(signal).then(
        () => signal.aborted || this.#onAnswer(count),
        // A failed ping needs no handling: the next one is scheduled.
        () => {},
      )
      timer = setTimeout(() => next(count + 1), getRetryPauseMs(count, pingPauses))
    }
    const begin = () => {
      // A pause before the first ping is no outage: the connection may have worked meanwhile.
      this.#offlineSince = Date.now()
      next(0)
    }
    if (afterMs > 0) timer = setTimeout(begin, afterMs)
    else next(0)
  }

  #whenAnswered(then: () => void): void {
    this.#pinging?.signal.addEventListener('abort', then)
  }

  #pingOnce(signal: AbortSignal): Promise<unknown> {
    return this.network.ping(AbortSignal.any([signal, AbortSignal.timeout(pingLimitMs)]))
  }

  #onAnswer(count: number): void {
    // If there was only a slow response, and the first ping is answered, the connection was never lost. Then the app
    // will still get the responses to its running requests.
    this.#wasDead = !this.#isOnlySuspected || count > 0
    this.#stopPinging()
    if (this.isOnline) return
    AppLogger.i('Back online')
    this.#onlineSince = Date.now()
    this.#online.next(true)
    this.#reconnects.next(getMillisecondsSince(this.#offlineSince) < outageMs ? 'afterInterruption' : 'afterOutage')
  }
}
