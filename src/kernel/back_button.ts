type Handler = () => void

/**
 * If the app closes something, such as a dialog, and then opens something else within this time, the new item reuses
 * the browser's history entry of the old one.
 */
const reuseMs = 1000

/**
 * Handlers of the phone's back button. Only the newest one is called: that of the open dialog, or else that of the top
 * page.
 */
export class BackButtonHandler {
  readonly #handlers: Handler[] = []
  #changed: Handler = () => {}

  /** Returns a function that removes the handler. */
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
   * Makes the browser's back navigation call the newest handler. A page can't cancel this navigation, so the app adds
   * one extra history entry for each handler. Going back then only removes an extra entry, and the app stays open.
   * Each entry is added together with its handler, right after a tap, because browsers skip entries that were added
   * without user interaction.
   *
   * When the app itself closes a page or dialog, an extra entry is left over. The next page or dialog reuses the
   * entry. If nothing opens soon, `history.go()` removes all leftover entries. It's called only once, even if the
   * browser is slow, since a second call could leave the app.
   *
   * The user may press back before the browser has removed the entries. A `popstate` event doesn't tell who has
   * caused it. So if it goes back more steps than `history.go()` was asked for, the user must have pressed back.
   */
  connect(window: Window): void {
    const { history } = window
    // The number of history entries that were added for the handlers. The state of the current entry contains this
    // number, so that it survives a reload.
    let entries = numberOf(history.state)
    /** Steps back that `history.go()` was asked for and that haven't happened yet. */
    let pendingSteps = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    const frames = new FrameSteps(window)
    const removeSurplus = () => {
      const needed = this.#handlers.length
      if (pendingSteps > 0 || entries <= needed) return
      pendingSteps = entries - needed
      history.go(frames.stepsBack(entries, needed))
    }
    const sync = () => {
      if (pendingSteps > 0) return
      while (entries < this.#handlers.length) {
        history.pushState(++entries, '')
        frames.noteEntry(entries)
      }
      clearTimeout(timer)
      // Iframes can also add entries to the browser's history. In that case, remove surplus entries at once. If the
      // user went back before that, the app could miss it.
      timer = setTimeout(removeSurplus, frames.areThere ? 0 : reuseMs)
    }
    window.addEventListener('popstate', ({ state }) => {
      const steps = Math.max(0, entries - numberOf(state))
      const wasPressed = steps > pendingSteps
      pendingSteps = Math.max(0, pendingSteps - steps)
      entries = numberOf(state)
      if (wasPressed) this.press()
      // Update the history a moment later, since some handlers are only removed after the next render.
      setTimeout(sync)
    })
    // Don't call `history.go()` while the page reloads: it would cancel the reload.
    window.addEventListener('beforeunload', () => clearTimeout(timer))
    this.#changed = () => queueMicrotask(sync)
    // Remove history entries left over from before a reload.
    removeSurplus()
    sync()
  }
}

function numberOf(state: unknown): number {
  return typeof state === 'number' ? state : 0
}

/**
 * Counts history entries of iframes. Navigation within an iframe, such as a bank's pages, adds entries between the app's
 * own. Going back over these fires no `popstate` in the app, so the number of steps has to be known beforehand.
 */
class FrameSteps {
  readonly #loadedFrames = new WeakSet<EventTarget>()
  areThere = false
  /** For each history entry that the app has added, by its number: the value of `history.length` right afterwards. */
  readonly #lengths = new Map<number, number>()

  constructor(private readonly window: Window) {
    const onLoad = (event: Event) => {
      const target = event.target as Element
      if (target.tagName !== 'IFRAME') return
      // Only count a frame from its second page on, since the first one adds no history entry.
      this.areThere ||= this.#loadedFrames.has(target)
      this.#loadedFrames.add(target)
    }
    // Listen in the capture phase, since `load` events of frames don't bubble.
    window.document.addEventListener('load', onLoad, true)
  }

  noteEntry(entry: number): void {
    this.#lengths.set(entry, this.window.history.length)
  }

  stepsBack(from: number, to: number): number {
    const length = this.#lengths.get(to + 1)
    if (!this.areThere || length === undefined) return to - from
    // Adding an entry removes all entries after the current one, so `history.length` then tells the current position.
    // Browsers limit this length, though. Once the limit is reached, the calculated number of steps is too small, so
    // go back at least by the number of the app's own entries.
    this.window.history.pushState(from, '')
    return Math.min(to - from - 1, length - 1 - this.window.history.length)
  }
}
