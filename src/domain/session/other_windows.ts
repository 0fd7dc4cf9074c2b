import { inApp } from '../../kernel/scope'

const guestLock = 'guest'

/** The app's other windows share its stores. When the user changes, what they show is somebody else's: they start anew. */
export class OtherWindows {
  static readonly provided = inApp(() => new OtherWindows())

  readonly #channel = new BroadcastChannel('user')

  constructor() {
    this.#channel.addEventListener('message', () => location.reload())
  }

  /** The others can tell for as long as this window is open. */
  noteGuest(): void {
    void navigator.locks?.request(guestLock, { mode: 'shared' }, () => new Promise(() => {})).catch(() => {})
  }

  /** Whether somebody who isn't to be remembered is still at work in one of them. */
  async hasGuest(): Promise<boolean> {
    const { held = [] } = (await navigator.locks?.query().catch(() => undefined)) ?? {}
    return held.some(({ name }) => name === guestLock)
  }

  tellUserChanged(): void {
    this.#channel.postMessage('user changed')
  }

  dispose(): void {
    this.#channel.close()
  }
}
