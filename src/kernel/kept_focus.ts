import { inHome } from './scope'

/** In which pages and dialogs give the focus a new place themselves. */
const settleMs = 100

/** A field would bring up the keyboard. */
const reachable = 'button:not(:disabled), a[href], [tabindex="0"]'

interface Gap {
  readonly list: Node | null
  readonly next: Node | null
  readonly previous: Node | null
}

type Doing =
  /** The finger or the button is down. */
  | 'pressing'
  /** Something was tapped or chosen, and what comes of it is still on its way. */
  | 'waiting'
  /** Whoever has gone on to something else isn't fetched back. */
  | 'other'

/**
 * What a user has just tapped may move, go or be switched off by that: an entry that is sorted or deleted, a button that
 * tries again. Who sees the page doesn't mind; who hears it, or has only keys, would begin anew at its top. So the focus
 * goes along with what has moved, and on to what follows where something has gone, also when a dialog had it meanwhile.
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
  #doing: Doing = 'other'

  constructor(private readonly page: Document) {
    const options = { capture: true, passive: true, signal: this.#closing.signal }
    page.addEventListener('focusin', ({ target }) => target instanceof HTMLElement && this.#watch(target), options)
    // Some browsers give no focus to a button that is tapped: then nobody needs it.
    const forget = ({ relatedTarget }: FocusEvent) => {
      if (this.#doing === 'pressing' && !relatedTarget) this.#place = undefined
    }
    page.addEventListener('focusout', forget, options)
    const note = (doing: Doing) => () => {
      this.#doing = doing
    }
    page.addEventListener('pointerdown', note('pressing'), options)
    page.addEventListener('keydown', note('other'), options)
    // A list that has become shorter moves by itself.
    const leave = ({ target }: Event) => {
      if (!this.#gap && this.#place && (target as Node).contains(this.#place)) this.#doing = 'other'
    }
    page.addEventListener('scroll', leave, options)
    const wait = () => {
      this.#doing = 'waiting'
      this.#lookSoon()
    }
    page.addEventListener('click', wait, options)
  }

  dispose(): void {
    this.#closing.abort()
    this.#changes.disconnect()
    clearTimeout(this.#timer)
  }

  #watch(focused: HTMLElement): void {
    // Dialogs and menus stand beside the app's pages, and give the focus back.
    if (!focused.closest('#app')) return
    clearTimeout(this.#timer)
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
    if (!place || this.#doing !== 'waiting') return
    const gone = changes.find(({ removedNodes }) => [...removedNodes].some(node => node.contains(place)))
    if (gone) this.#gap ??= { list: gone.target, next: gone.nextSibling, previous: gone.previousSibling }
    this.#lookSoon()
  }

  #lookSoon(): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => {
      const place = this.#place
      if (!place || this.#doing !== 'waiting' || !this.#isLost()) return
      place.focus()
      if (this.#isLost()) this.#goOn(place)
    }, settleMs)
  }

  #isLost(): boolean {
    return this.page.activeElement === null || this.page.activeElement === this.page.body
  }

  /** To the next entry, the one before when it was the last, or the heading. */
  #goOn(place: HTMLElement): void {
    const { parentElement: list, nextSibling: next, previousSibling: previous } = place
    const gap = this.#gap ?? { list, next, previous }
    const controls = gap.list instanceof Element ? [...gap.list.querySelectorAll<HTMLElement>(reachable)] : []
    const inSight = controls.filter(control => control.getClientRects().length > 0)
    const heading = this.#main?.querySelector<HTMLElement>('h1') ?? this.#main
    const nearest =
      inSight.find(control => gap.next?.contains(control)) ??
      inSight.findLast(control => gap.previous?.contains(control)) ??
      heading
    if (nearest && nearest === heading && nearest.tabIndex < 0) nearest.tabIndex = -1
    nearest?.focus({ preventScroll: true })
  }
}
