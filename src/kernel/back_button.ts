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
   * Connects the handlers to the browser's back navigation, which a page can't cancel. So the history has one extra
   * entry for each handler, which the browser consumes instead of leaving the app. Entries are added together with
   * their handler, after a tap: browsers skip entries that a page adds between two steps back without user interaction.
   *
   * When the app itself closes something, its history entry is left over. What opens next reuses this entry. If nothing
   * opens, one `history.go()` removes the leftover entries. This call is never repeated, even if the browser is slow,
   * since a second one would leave the app. The user may press back in the meantime. `popstate` doesn't say who caused
   * it, so all steps beyond the requested number count as the user's.
   */
  connect(window: Window): void {
    const { history } = window
    // The state of each extra entry is its number, which survives a reload.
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
      // If iframes have added entries, remove the surplus at once: the app could miss the user's next step back.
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
  /** `history.length` just after each of the app's entries was added. */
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
    // Adding an entry removes all entries after it, so `history.length` is then the current position. But browsers
    // limit the length. Once the limit is reached, the length no longer tells the position, hence the minimum below.
    this.window.history.pushState(from, '')
    return Math.min(to - from - 1, length - 1 - this.window.history.length)
  }
}
