import { inApp } from '../../kernel/scope'

/** The app's other windows share its stores. When the user changes, what they show is somebody else's: they start anew. */
export class OtherWindows {
  static readonly provided = inApp(() => new OtherWindows())

  readonly #channel = new BroadcastChannel('user')

  constructor() {
    this.#channel.addEventListener('message', () => location.reload())
  }

  tellUserChanged(): void {
    this.#channel.postMessage('user changed')
  }

  dispose(): void {
    this.#channel.close()
  }
}
