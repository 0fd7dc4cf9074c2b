type Handler = () => void

/** What the phone's back button does: the newest handler decides (an open dialog, then the top page). */
export class BackButton {
  readonly #handlers: Handler[] = []
  #changed: Handler = () => {}

  get isHandled(): boolean {
    return this.#handlers.length > 0
  }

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
   * Ties it to the browser's back. A page can't cancel a step back, so one extra entry stands in the history while
   * someone wants to handle it: the browser consumes that entry instead of leaving the app.
   */
  connect(window: Window): void {
    let hasExtraEntry = false
    let isWithdrawing = false
    const sync = () => {
      if (isWithdrawing || this.isHandled === hasExtraEntry) return
      if (this.isHandled) {
        window.history.pushState(null, '')
        hasExtraEntry = true
      } else {
        isWithdrawing = true
        window.history.back()
      }
    }
    window.addEventListener('popstate', () => {
      const wasPressed = !isWithdrawing
      isWithdrawing = false
      hasExtraEntry = false
      if (wasPressed) this.press()
      sync()
    })
    this.#changed = () => queueMicrotask(sync)
    sync()
  }
}
