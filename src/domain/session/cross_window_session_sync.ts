import { provideWhileAppIsOpen } from '../../kernel/scope'

const guestLock = 'guest'

/**
 * Keeps the app's windows in sync, since they share their storage. When a user signs in or out in one window, the
 * others reload.
 */
export class CrossWindowSessionSync {
  static readonly provided = provideWhileAppIsOpen(() => new CrossWindowSessionSync())

  readonly #channel = new BroadcastChannel('user')

  constructor() {
    this.#channel.addEventListener('message', () => location.reload())
  }

  /**
   * Tells the app's other windows that a guest (a user without "Remember me") is signed in here: `hasGuest` returns
   * true there while this window is open.
   */
  holdGuestLock(): void {
    void navigator.locks?.request(guestLock, { mode: 'shared' }, () => new Promise(() => {})).catch(() => {})
  }

  /** Whether a window is still open in which a guest has signed in. */
  async hasGuest(): Promise<boolean> {
    const { held = [] } = (await navigator.locks?.query().catch(() => undefined)) ?? {}
    return held.some(({ name }) => name === guestLock)
  }

  notifyUserChanged(): void {
    this.#channel.postMessage('user changed')
  }

  dispose(): void {
    this.#channel.close()
  }
}
