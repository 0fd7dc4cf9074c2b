import { useOwn } from '../../../kernel/page_context'

class Visit {
  /** The user has done what the page is for. */
  isDone = false

  constructor(private readonly onLeft: () => void) {}

  dispose(): void {
    if (!this.isDone) this.onLeft()
  }
}

/** Tells once when a page is left without a result. One that sleeps below another hasn't been left. */
export const useVisit = (onLeft: () => void): Visit => useOwn(() => new Visit(onLeft))
