import { BehaviorSubject, skip } from 'rxjs'
import { AppLogger } from '../diagnostics/app_logger'
import { Disposables } from '../kernel/disposables'
import { Poller } from '../kernel/poller'
import { inApp } from '../kernel/scope'
import type { Value } from '../kernel/state'
import { Network } from '../platform/network'

export type ConnectivityFailure = 'noConnection' | 'unknownError'

const pingEveryMs = 10_000

/**
 * Tells whether the cloud can be reached. A phone that says it has a network may still have none that leads anywhere:
 * once a request has failed, only an answered ping brings the app back online.
 */
export class ConnectivityUseCase {
  static readonly provided = inApp(get => new ConnectivityUseCase(get(Network)))

  readonly #online: BehaviorSubject<boolean>
  readonly #opened = new Disposables()
  readonly #pinging = new Poller(pingEveryMs, signal => this.#ping(signal))

  constructor(private readonly network: Network) {
    this.#online = new BehaviorSubject(network.isUp.value)
    this.#opened.add(network.isUp.pipe(skip(1)).subscribe(isUp => this.#networkChanged(isUp)))
    this.#opened.add(this.#pinging)
  }

  get online(): Value<boolean> {
    return this.#online
  }

  get isOnline(): boolean {
    return this.#online.value
  }

  /** For whoever saw a request fail without an answer. */
  markOffline(): void {
    if (!this.isOnline) return
    this.#online.next(false)
    if (this.network.isUp.value) this.#pinging.start('now')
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
      if (!this.isOnline) this.#pinging.start('now')
      return
    }
    this.#pinging.dispose()
    if (this.isOnline) this.#online.next(false)
  }

  async #ping(signal: AbortSignal): Promise<'again' | 'done'> {
    try {
      if (!(await this.network.ping(signal)) || signal.aborted) return 'again'
      this.#online.next(true)
      return 'done'
    } catch (error) {
      AppLogger.i(`ping fails: ${error}`)
      return 'again'
    }
  }
}
