import { provideWhileAppIsOpen } from '../../kernel/scope'

/**
 * Keeps the app's windows in sync, since they share their storage. When a user signs in or out in one window, the
 * others reload.
 */
export class CrossWindowSessionSync {
  static readonly provided = provideWhileAppIsOpen(() => new CrossWindowSessionSync())

  /** Undefined if the browser refuses it, as Firefox does if all cookies are blocked. */
  readonly #channel = openChannel()

  constructor() {
    this.#channel?.addEventListener('message', () => location.reload())
  }

  notifyUserChanged(): void {
    this.#channel?.postMessage('user changed')
  }

  dispose(): void {
    this.#channel?.close()
  }
}

function openChannel(): BroadcastChannel | undefined {
  try {
    return new BroadcastChannel('user')
  } catch {
    return undefined
  }
}
