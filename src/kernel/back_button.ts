type Handler = () => void

/** What opens within this time takes over the entries of what has closed. */
const restMs = 1000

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
   * Entries that a page adds between two steps back, without a tap, are skipped by the browser.
   *
   * What the app closes by itself leaves its entries to what opens next. When nothing does, one step takes them back.
   * However long the browser takes for that, it isn't asked again, which would lead out of the app. The user may press
   * back meanwhile, and nothing tells their step from ours: what goes beyond ours is theirs.
   */
  connect(window: Window): void {
    const { history } = window
    // Each extra entry holds its number, which also outlasts a reload.
    let entries = numberOf(history.state)
    /** How many entries we have asked to go back over and haven't yet. */
    let underWay = 0
    let rest: ReturnType<typeof setTimeout> | undefined
    const frames = new FrameSteps(window)
    const takeBack = () => {
      const wanted = this.#handlers.length
      if (underWay > 0 || entries <= wanted) return
      underWay = entries - wanted
      history.go(frames.stepsBack(entries, wanted))
    }
    const sync = () => {
      if (underWay > 0) return
      while (entries < this.#handlers.length) {
        history.pushState(++entries, '')
        frames.noteEntry(entries)
      }
      clearTimeout(rest)
      // The user's own step would get lost among those of a frame.
      rest = setTimeout(takeBack, frames.areThere ? 0 : restMs)
    }
    window.addEventListener('popstate', ({ state }) => {
      const steps = Math.max(0, entries - numberOf(state))
      const wasPressed = steps > underWay
      underWay = Math.max(0, underWay - steps)
      entries = numberOf(state)
      if (wasPressed) this.press()
      // Some handlers go when the view has changed, which takes a moment.
      setTimeout(sync)
    })
    // A step that falls on a reload would call that off.
    window.addEventListener('beforeunload', () => clearTimeout(rest))
    this.#changed = () => queueMicrotask(sync)
    // From before a reload.
    takeBack()
    sync()
  }
}

function numberOf(state: unknown): number {
  return typeof state === 'number' ? state : 0
}

/**
 * Pages that follow one another within a frame, as a bank's do, leave entries of their own among the app's. A step over
 * those happens without a word, so nobody could tell it from a slow one: they have to be counted before.
 */
class FrameSteps {
  readonly #loaded = new WeakSet<EventTarget>()
  areThere = false
  /** How long the history was when each entry of the app was new. */
  readonly #lengths = new Map<number, number>()

  constructor(private readonly window: Window) {
    const note = (event: Event) => {
      const target = event.target as Element
      if (target.tagName !== 'IFRAME') return
      // A frame's first page has no entry.
      this.areThere ||= this.#loaded.has(target)
      this.#loaded.add(target)
    }
    // These events don't rise to the window.
    window.document.addEventListener('load', note, true)
  }

  noteEntry(entry: number): void {
    this.#lengths.set(entry, this.window.history.length)
  }

  stepsBack(from: number, to: number): number {
    const length = this.#lengths.get(to + 1)
    if (!this.areThere || length === undefined) return to - from
    // The history ends with a new entry: only so its length tells where one stands. A very long one tells nothing.
    this.window.history.pushState(from, '')
    return Math.min(to - from - 1, length - 1 - this.window.history.length)
  }
}
