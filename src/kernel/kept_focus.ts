import { inHome } from './scope'

/** In which pages and dialogs give the focus a new place themselves. */
const settleMs = 100

/** A field would bring up the keyboard. */
const reachable = 'button:not(:disabled), a[href], [tabindex="0"]'

interface Gap {
  readonly list: Node
  readonly next: Node | null
  readonly previous: Node | null
}

/**
 * What a user has just tapped may move or go by that: an entry that is sorted or deleted, a button that tries again. Who
 * sees the page doesn't mind; who hears it, or has only keys, would begin anew at its top. So the focus goes along with
 * what has moved, and on to what follows where something has gone, also when a dialog had it meanwhile.
 */
export class KeptFocus {
  static readonly provided = inHome(() => new KeptFocus(document))

  readonly #closing = new AbortController()
  readonly #changes = new MutationObserver(changes => this.#follow(changes))
  /** Where in a page it was last. */
  #place: HTMLElement | undefined
  #main: HTMLElement | null = null
  #gap: Gap | undefined
  #timer: ReturnType<typeof setTimeout> | undefined
  /** Whoever has gone on to something else isn't fetched back. */
  #isWaiting = false

  constructor(private readonly page: Document) {
    const options = { capture: true, passive: true, signal: this.#closing.signal }
    const note = (isWaiting: boolean) => () => {
      this.#isWaiting = isWaiting
    }
    page.addEventListener('focusin', ({ target }) => target instanceof HTMLElement && this.#watch(target), options)
    page.addEventListener('click', note(true), options)
    for (const type of ['pointerdown', 'keydown']) page.addEventListener(type, note(false), options)
    // A list that has become shorter moves by itself.
    page.addEventListener('scroll', () => !this.#gap && note(false)(), options)
  }

  dispose(): void {
    this.#closing.abort()
    this.#changes.disconnect()
    clearTimeout(this.#timer)
  }

  #watch(focused: HTMLElement): void {
    clearTimeout(this.#timer)
    // Dialogs and menus stand beside the app's pages, and give the focus back.
    if (!focused.closest('#app')) return
    this.#changes.disconnect()
    this.#place = focused
    this.#main = focused.closest('main')
    this.#gap = undefined
    for (let outer = focused.parentElement; outer; outer = outer.parentElement) {
      this.#changes.observe(outer, { childList: true })
    }
  }

  #follow(changes: readonly MutationRecord[]): void {
    const place = this.#place
    if (!place || !this.#isWaiting) return
    const gone = changes.find(({ removedNodes }) => [...removedNodes].some(node => node.contains(place)))
    if (gone) this.#gap ??= { list: gone.target, next: gone.nextSibling, previous: gone.previousSibling }
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => {
      const { activeElement, body } = this.page
      if (!this.#isWaiting || (activeElement && activeElement !== body)) return
      if (place.isConnected) place.focus()
      else if (this.#gap) this.#goOn(this.#gap)
    }, settleMs)
  }

  /** To the next entry, the one before when it was the last, or the heading. */
  #goOn({ list, next, previous }: Gap): void {
    const main = this.#main
    if (!main?.isConnected) return
    const controls = list instanceof Element ? [...list.querySelectorAll<HTMLElement>(reachable)] : []
    const heading = main.querySelector<HTMLElement>('h1') ?? main
    const place =
      controls.find(control => next?.contains(control)) ??
      controls.findLast(control => previous?.contains(control)) ??
      heading
    if (place === heading && place.tabIndex < 0) place.tabIndex = -1
    place.focus({ preventScroll: true })
  }
}
