import { type Observable, Subject } from 'rxjs'

type Handler = () => void

/** A new dialog or page reuses the history entry of one that closed less than this time ago. */
const reuseMs = 1000

/**
 * Handlers of the phone's back button. Only the newest one is called: that of the open dialog, or else that of the top
 * page.
 */
export class BackButtonHandlerStack {
  readonly #handlers: Handler[] = []
  readonly #presses = new Subject<void>()
  #changed: Handler = () => {}

  get presses(): Observable<void> {
    return this.#presses
  }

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
    this.#presses.next()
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
    // The number of history entries that were added for the back button's handlers. The state of the current history
    // entry contains this number, so that the number survives a reload.
    let entries = numberOf(history.state)
    /** Number of steps back that were requested with `history.go()` but haven't happened yet. */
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
      // Remove surplus history entries after a short wait, in which the next page may reuse them. On pages with
      // iframes, don't wait: until the entries are removed, the back button may only go back within an iframe.
      timer = setTimeout(removeSurplus, frames.areThere ? 0 : reuseMs)
    }
    window.addEventListener('popstate', ({ state }) => {
      const steps = Math.max(0, entries - numberOf(state))
      const wasPressed = steps > pendingSteps
      pendingSteps = Math.max(0, pendingSteps - steps)
      entries = numberOf(state)
      if (wasPressed) this.press()
      // Wait a moment before updating the history. A closing page or dialog removes its handler only after the next
      // render. Until then, `sync()` would add a new history entry for this handler.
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
 * Counts history entries of iframes. Navigation within an iframe, such as a bank's pages, adds history entries
 * between the app's own ones. When the browser goes back over the entries of an iframe, the app gets no `popstate`
 * event. So the app has to calculate beforehand how many steps to go back.
 */
class FrameSteps {
  readonly #loadedFrames = new WeakSet<EventTarget>()
  areThere = false
  /** Maps the number of a history entry to the value of `history.length` right after the entry was added. */
  readonly #lengths = new Map<number, number>()

  constructor(private readonly window: Window) {
    const onLoad = (event: Event) => {
      const target = event.target as Element
      if (target.tagName !== 'IFRAME') return
      // Ignore the first page of an iframe, since it adds no history entry.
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
    // Add a history entry, since this removes all entries after the current one. Then `history.length` tells the
    // current position, from which the number of steps back is calculated.
    this.window.history.pushState(from, '')
    // Browsers limit `history.length`. Once this limit is reached, the calculated number of steps is too small. So go
    // back at least over all entries that the app itself has added.
    return Math.min(to - from - 1, length - 1 - this.window.history.length)
  }
}
