import { useDisposable } from '../../../kernel/page_context'

class AbandonmentTracker {
  /** Set this when the user has completed the page's task. */
  isDone = false

  constructor(private readonly onLeft: () => void) {}

  dispose(): void {
    if (!this.isDone) this.onLeft()
  }
}

/**
 * Calls `onLeft` when the page is closed without completing its task. A page that is only covered by another one isn't
 * closed.
 */
export const useOnAbandoned = (onLeft: () => void): AbandonmentTracker =>
  useDisposable(() => new AbandonmentTracker(onLeft))
