import { BehaviorSubject, skip } from 'rxjs'
import { AppLogger } from '../diagnostics/app_logger'
import { ageMs } from '../kernel/clock'
import { Disposables } from '../kernel/disposables'
import { inApp } from '../kernel/scope'
import type { Value } from '../kernel/state'
import { Network } from '../platform/network'
import type { Line } from './patient_fetch'

type ConnectivityFailure = 'noConnection' | 'unknownError'

/** Close together at first, since whoever looks at the app waits for the line; later they'd only cost battery. */
const pingPausesMs = [...Array(60).fill(1000), ...Array(60).fill(5000)]
const longestPauseMs = 10_000
/** What can be reached, but not what is asked of it, would otherwise go on and off without a pause. */
const settledMs = 15_000
/** A weak line takes its time: its answer counts also when later pings are on their way already. */
const pingLimitMs = 6000
const doubtMs = 3000

/**
 * The one to ask about the connection: whether the cloud can be reached. A phone that says it has a network may still have
 * none that leads anywhere. Once a request has failed, only an answered ping brings the app back online.
 */
export class ConnectivityUseCase implements Line {
  static readonly provided = inApp(get => new ConnectivityUseCase(get(Network)))

  readonly #online: BehaviorSubject<boolean>
  readonly #opened = new Disposables()
  /** Pings until one is answered. */
  #pinging: AbortController | undefined
  #backSince = Number.NEGATIVE_INFINITY
  #relapses = 0
  /** Nothing but a silence speaks against the line. */
  #isOnlyDoubted = false
  #wasDead = true

  constructor(private readonly network: Network) {
    this.#online = new BehaviorSubject(network.isUp.value)
    this.#opened.add(network.isUp.pipe(skip(1)).subscribe(isUp => this.#networkChanged(isUp)))
    this.#opened.add(() => this.#stopPinging())
  }

  get online(): Value<boolean> {
    return this.#online
  }

  get isOnline(): boolean {
    return this.#online.value
  }

  get wasDead(): boolean {
    return this.#wasDead
  }

  /** Whether the phone has any network, also one that leads nowhere. Who has none is told so in place of other words. */
  get signal(): Value<boolean> {
    return this.network.isUp
  }

  get hasNetwork(): boolean {
    return this.signal.value
  }

  /** For whoever saw a request fail without an answer. */
  markOffline(): void {
    this.#isOnlyDoubted = false
    if (!this.isOnline) return
    this.#online.next(false)
    const isRelapse = ageMs(this.#backSince) < settledMs
    this.#relapses = isRelapse ? this.#relapses + 1 : 0
    this.#ping(isRelapse ? Math.min(1000 * 2 ** this.#relapses, settledMs) : 0)
  }

  /** For whoever has waited for a while and heard nothing: the line may be dead without having been cut. */
  suspect(): void {
    if (!this.isOnline || this.#pinging || !this.hasNetwork) return
    this.#isOnlyDoubted = true
    this.#ping()
    const timer = setTimeout(() => this.#online.next(false), doubtMs)
    this.#whenAnswered(() => clearTimeout(timer))
  }

  /** For whoever hears anything at all: then the line isn't dead, however slow. */
  heard(): void {
    if (this.isOnline) this.#stopPinging()
  }

  /** Runs the action while online; a failure is told, never thrown. */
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
    this.#opened.dispose()
  }

  #networkChanged(isUp: boolean): void {
    if (isUp) {
      if (!this.isOnline) this.#ping()
      return
    }
    this.#isOnlyDoubted = false
    this.#stopPinging()
    if (this.isOnline) this.#online.next(false)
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
        isAnswered => isAnswered && !signal.aborted && this.#onAnswer(count),
        // The next one is on its way.
        () => {},
      )
      timer = setTimeout(() => next(count + 1), pingPausesMs[count] ?? longestPauseMs)
    }
    if (afterMs > 0) timer = setTimeout(() => next(0), afterMs)
    else next(0)
  }

  #whenAnswered(then: () => void): void {
    this.#pinging?.signal.addEventListener('abort', then)
  }

  #pingOnce(signal: AbortSignal): Promise<boolean> {
    return this.network.ping(AbortSignal.any([signal, AbortSignal.timeout(pingLimitMs)]))
  }

  #onAnswer(count: number): void {
    // Where the very first is answered, however late, nothing was lost.
    this.#wasDead = !this.#isOnlyDoubted || count > 0
    this.#stopPinging()
    if (this.isOnline) return
    AppLogger.i('Back online')
    this.#backSince = Date.now()
    this.#online.next(true)
  }
}
