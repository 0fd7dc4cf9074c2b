type Handler = () => void

/** The browser tells of a step within a moment, unless it led over one that belonged to a frame. */
const silentStepMs = 500

/** What the phone's back button does: the newest handler decides (an open dialog, then the top page). */
export class BackButton {
  readonly #handlers: Handler[] = []
  #changed: Handler = () => {}

  /** Answers how to take the handler away again. */
  add(handler: Handler): () => void {
    this.#handlers.push(handler)
    this.#changed()
    return () => {
      const at = this.#handlers.lastIndexOf(handler)
      if (at >= 0) this.#handlers.splice(at, 1)
      this.#changed()
    }
  }

  press(): void {
    this.#handlers.at(-1)?.()
  }

  /**
   * Ties it to the browser's back. A page can't cancel a step back, so one extra entry stands in the history for each
   * handler: the browser consumes these instead of leaving the app. They are made when the handlers come, after a tap.
   * Entries that a page adds between two steps back, without a tap, are skipped by the browser. Pages within a frame leave
   * entries of their own, over which a step leads without a word: then it takes another one.
   */
  connect(window: Window): void {
    // Each extra entry holds its number, which also outlasts a reload.
    let entries = numberOf(window.history.state)
    let isWithdrawing = false
    let silence: ReturnType<typeof setTimeout> | undefined
    const sync = () => {
      if (isWithdrawing) return
      const wanted = this.#handlers.length
      while (entries < wanted) window.history.pushState(++entries, '')
      if (entries === wanted) return
      isWithdrawing = true
      window.history.go(wanted - entries)
      silence = setTimeout(() => {
        isWithdrawing = false
        sync()
      }, silentStepMs)
    }
    window.addEventListener('popstate', ({ state }) => {
      const wasPressed = !isWithdrawing && numberOf(state) < entries
      isWithdrawing = false
      clearTimeout(silence)
      entries = numberOf(state)
      if (wasPressed) this.press()
      // Some handlers go when the view has changed, which takes a moment.
      setTimeout(sync)
    })
    this.#changed = () => queueMicrotask(sync)
    sync()
  }
}

function numberOf(state: unknown): number {
  return typeof state === 'number' ? state : 0
}
