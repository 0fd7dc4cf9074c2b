import { provideWhileSignedIn } from './scope'

/** Wait this long before restoring the focus, since a page or dialog may set it itself. */
const settleMs = 100

/** Excludes text fields: focusing one would open the keyboard. */
const focusable = 'button:not(:disabled), a[href], [tabindex="0"]'
const fields = 'input, textarea'

/** The position that an element had in the page before it was removed: its parent and its neighbors. */
interface Gap {
  readonly list: Node | null
  readonly next: Node | null
  readonly previous: Node | null
}

type Interaction =
  /** The finger or the mouse button is down. */
  | 'pressing'
  /** The user has tapped a control. The control's action may still move, remove or disable the control. */
  | 'waiting'
  /** The user does something else by now: leave the focus alone. */
  | 'other'

/**
 * Restores the focus when a control's own action moves, removes or disables it, such as a "Delete" button in a list.
 * Otherwise, users of a screen reader or a keyboard would start again at the top of the page. A control that was
 * moved gets the focus again. If the control is gone, the next one gets the focus. If a dialog is open, the dialog
 * itself gets it, since the page behind it can't be used.
 */
export class FocusRestorer {
  static readonly provided = provideWhileSignedIn(() => new FocusRestorer(document))

  readonly #closing = new AbortController()
  readonly #changes = new MutationObserver(changes => this.#onChange(changes))
  /** The last focused element on a page. */
  #lastFocused: HTMLElement | undefined
  #main: HTMLElement | null = null
  #gap: Gap | undefined
  #timer: ReturnType<typeof setTimeout> | undefined
  #interaction: Interaction = 'other'

  constructor(private readonly page: Document) {
    const options = { capture: true, passive: true, signal: this.#closing.signal }
    page.addEventListener('focusin', ({ target }) => target instanceof HTMLElement && this.#watch(target), options)
    // Some browsers don't focus a tapped button. The tap then only removes the focus from another element. Forget
    // that element, because it must not get the focus back later.
    const onFocusOut = ({ relatedTarget }: FocusEvent) => {
      if (this.#interaction === 'pressing' && !relatedTarget) this.#lastFocused = undefined
    }
    page.addEventListener('focusout', onFocusOut, options)
    const set = (interaction: Interaction) => () => {
      this.#interaction = interaction
    }
    page.addEventListener('pointerdown', set('pressing'), options)
    page.addEventListener('keydown', set('other'), options)
    // If the user scrolls, leave the focus alone. Ignore the scrolling that the removal of an element causes.
    const onScroll = ({ target }: Event) => {
      if (!this.#gap && this.#lastFocused && (target as Node).contains(this.#lastFocused)) this.#interaction = 'other'
    }
    page.addEventListener('scroll', onScroll, options)
    const onClick = () => {
      this.#interaction = 'waiting'
      this.#checkSoon()
    }
    page.addEventListener('click', onClick, options)
  }

  dispose(): void {
    this.#closing.abort()
    this.#changes.disconnect()
    clearTimeout(this.#timer)
  }

  #watch(focused: HTMLElement): void {
    // Ignore dialogs and menus, which are outside `#app`: they return the focus themselves.
    if (!focused.closest('#app')) return
    clearTimeout(this.#timer)
    this.#changes.disconnect()
    this.#lastFocused = focused.matches(fields) ? undefined : focused
    this.#main = focused.closest('main')
    this.#gap = undefined
    for (let outer = focused.parentElement; outer; outer = outer.parentElement) {
      this.#changes.observe(outer, { childList: true })
    }
  }

  #onChange(changes: readonly MutationRecord[]): void {
    const lastFocused = this.#lastFocused
    if (!lastFocused || this.#interaction !== 'waiting') return
    const removal = changes.find(({ removedNodes }) => [...removedNodes].some(node => node.contains(lastFocused)))
    if (removal) this.#gap ??= { list: removal.target, next: removal.nextSibling, previous: removal.previousSibling }
    this.#checkSoon()
  }

  #checkSoon(): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => {
      const lastFocused = this.#lastFocused
      if (this.#interaction !== 'waiting' || !this.#isLost()) return
      const dialog = [...this.page.querySelectorAll<HTMLElement>('[role="dialog"][data-open]')].at(-1)
      if (dialog) return dialog.focus({ preventScroll: true })
      if (!lastFocused) return
      lastFocused.focus()
      if (this.#isLost()) this.#focusNeighbor(lastFocused)
    }, settleMs)
  }

  #isLost(): boolean {
    return this.page.activeElement === null || this.page.activeElement === this.page.body
  }

  /**
   * Focuses the control after the one that has lost the focus, else the control before it, else the page's heading.
   */
  #focusNeighbor(element: HTMLElement): void {
    const { parentElement: list, nextSibling: next, previousSibling: previous } = element
    const gap = this.#gap ?? { list, next, previous }
    const controls = gap.list instanceof Element ? [...gap.list.querySelectorAll<HTMLElement>(focusable)] : []
    const visible = controls.filter(control => control.getClientRects().length > 0)
    const heading = this.#main?.querySelector<HTMLElement>('h1') ?? this.#main
    const nearest =
      visible.find(control => gap.next?.contains(control)) ??
      visible.findLast(control => gap.previous?.contains(control)) ??
      heading
    if (nearest && nearest === heading && nearest.tabIndex < 0) nearest.tabIndex = -1
    nearest?.focus({ preventScroll: true })
  }
}
