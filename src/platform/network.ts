import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../kernel/state'

/** The phone's network state. To know whether the server can be reached, use `ConnectivityUseCase`. */
export abstract class PhoneNetworkStatus {
  /** Whether there is a network, even one without internet. */
  abstract readonly isUp: ObservableValue<boolean>
  /** Resolves when the internet responds. Has no timeout, so `signal` has to set one. */
  abstract ping(signal: AbortSignal): Promise<unknown>
}

export class BrowserNetworkStatus extends PhoneNetworkStatus {
  readonly #isUp = new BehaviorSubject(navigator.onLine)

  constructor(private readonly pingUrl: string) {
    super()
    addEventListener('online', () => this.#isUp.next(true))
    addEventListener('offline', () => this.#isUp.next(false))
  }

  get isUp(): ObservableValue<boolean> {
    return this.#isUp
  }

  /** Any response proves that there is a connection, so `no-cors` is enough. */
  ping(signal: AbortSignal): Promise<unknown> {
    return fetch(this.pingUrl, { mode: 'no-cors', cache: 'no-store', signal })
  }
}
