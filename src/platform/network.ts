import { BehaviorSubject } from 'rxjs'
import type { Value } from '../kernel/state'

/**
 * What the phone itself says about its connection, and the way to prove that the internet answers. For the
 * `ConnectivityUseCase` alone, which all others ask.
 */
export abstract class Network {
  /** True as soon as there is any network, also one that leads nowhere. */
  abstract readonly isUp: Value<boolean>
  /** However long the answer takes: whoever asks decides when it's too late. */
  abstract ping(signal: AbortSignal): Promise<boolean>
}

export class BrowserNetwork extends Network {
  readonly #isUp = new BehaviorSubject(navigator.onLine)

  constructor(private readonly pingUrl: string) {
    super()
    addEventListener('online', () => this.#isUp.next(true))
    addEventListener('offline', () => this.#isUp.next(false))
  }

  get isUp(): Value<boolean> {
    return this.#isUp
  }

  /** Any answer will do, so the request asks for no permission to read it. */
  async ping(signal: AbortSignal): Promise<boolean> {
    await fetch(this.pingUrl, { mode: 'no-cors', cache: 'no-store', signal })
    return true
  }
}
