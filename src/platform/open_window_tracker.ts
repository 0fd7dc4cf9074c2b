import { provideWhileAppIsOpen } from '../kernel/scope'
import { generateUuid } from '../utils/generate_uuid'

const lockNameOf = (windowId: string): string => `window ${windowId}`

/** Lets the app's windows notice when another one is closed, even if the phone ends it without an event. */
export class OpenWindowTracker {
  static readonly provided = provideWhileAppIsOpen(() => new OpenWindowTracker())

  /** Identifies this window. Each window holds a lock with its ID as long as it's open. */
  readonly windowId = generateUuid()

  constructor() {
    void navigator.locks?.request(lockNameOf(this.windowId), () => new Promise(() => {})).catch(() => {})
  }

  /** Resolves when another window is closed. Resolves at once for this window, and if the browser has no locks. */
  async waitUntilClosed(windowId: string): Promise<void> {
    if (windowId !== this.windowId) await navigator.locks?.request(lockNameOf(windowId), () => {}).catch(() => {})
  }
}
