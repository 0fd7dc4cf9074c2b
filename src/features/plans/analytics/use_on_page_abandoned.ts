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
 * Calls `onLeft` when the user closes the page without completing its task. Opening another page on top doesn't count
 * as closing.
 */
export const useOnPageAbandoned = (onLeft: () => void): AbandonmentTracker =>
  useDisposable(() => new AbandonmentTracker(onLeft))
