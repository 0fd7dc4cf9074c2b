import { vibrateBriefly } from '../../platform/haptics'
import {
  getDragTargetIndex,
  getListItemDropBounds,
  type ListItemBounds,
  type ListItemDragState,
} from './sort_positions'

export interface DragToReorderGestureOptions {
  /** Contains the entries, each with a `data-sort-key`. */
  readonly list: HTMLElement
  readonly scroller: HTMLElement
  /** Whether a long press anywhere on an entry starts the drag, or a movement on its `data-sort-handle`. */
  readonly startedBy: 'press' | 'handle'
  /**
   * Called with the key of an entry when the user starts to drag it. Returns the entries among which the dragged
   * entry can be moved, including itself. Returns undefined if the entry can't be moved.
   */
  getMovableEntries(key: string): readonly ListItemBounds[] | undefined
  show(sorting: ListItemDragState): void
  /**
   * Called when the dropped entry has finished its animation. The entry still has the attribute `data-held`. `moved` is
   * undefined if the entry is back in its old place.
   */
  end(moved: ListItemMove | undefined): void
}

export interface ListItemMove {
  readonly key: string
  /** Key of the entry that now follows the moved one. Undefined if the moved entry is the last one. */
  readonly before: string | undefined
}

const pressMs = 500
/** Movements up to this distance neither start nor cancel a drag. */
const tolerancePx = 8
const settleMs = 150
const scrollingMs = 100
/**
 * How close to the top or bottom a dragged entry makes the list scroll, as a share of the list's visible height. The
 * closer the entry is, the faster the list scrolls.
 */
const edgeShare = 0.2
const edgePxPerMs = 25 / 80

interface Drag {
  readonly element: HTMLElement
  readonly startY: number
  readonly startScroll: number
  /** Limits of the scroll position during a drag. They keep some of the sorted entries visible. */
  readonly reach: readonly [top: number, bottom: number]
  readonly view: DOMRect
  y: number
  sorting: ListItemDragState
}

/**
 * Lets the user sort a list by finger or mouse. All touch listeners are passive, so normal scrolling is never
 * delayed. During a drag, `overflow: hidden` prevents scrolling.
 */
export class DragToReorderGesture {
  readonly #listeners = new AbortController()
  #touch: AbortController | undefined
  #pressTimer: ReturnType<typeof setTimeout> | undefined
  #drag: Drag | undefined
  #finishSettling: (() => void) | undefined
  #ignoresClick = false
  #scrolledAtMs = Number.NEGATIVE_INFINITY

  constructor(private readonly host: DragToReorderGestureOptions) {
    const { list, scroller } = host
    const { signal } = this.#listeners
    const onScroll = () => {
      this.#scrolledAtMs = performance.now()
    }
    scroller.addEventListener('scroll', onScroll, { passive: true, signal })
    list.addEventListener('touchstart', event => this.#begin(event, event.touches), { passive: true, signal })
    list.addEventListener('mousedown', event => event.button === 0 && this.#begin(event, [event]), { signal })
    list.addEventListener('contextmenu', event => this.#touch && event.preventDefault(), { signal })
    list.addEventListener('dragstart', event => event.preventDefault(), { signal })
    // Ignores the click event that the browser sends at the end of a drag. Otherwise it would count as a tap on the
    // entry.
    const ignoreClick = (event: Event) => {
      if (!this.#ignoresClick) return
      event.stopPropagation()
      event.preventDefault()
    }
    list.addEventListener('click', ignoreClick, { capture: true, signal })
  }

  dispose(): void {
    this.#listeners.abort()
    this.#finishSettling?.()
    this.#endDrag('cancelled')
  }

  #begin({ target, type }: Event, fingers: ArrayLike<{ readonly clientX: number; readonly clientY: number }>): void {
    const [finger] = Array.from(fingers)
    // A second finger cancels the drag.
    this.#endDrag('cancelled')
    if (!finger || fingers.length > 1 || this.#finishSettling || !(target instanceof Element)) return
    const element = target.closest<HTMLElement>('[data-sort-key]')
    if (!element || (this.host.startedBy === 'handle' && !target.closest('[data-sort-handle]'))) return

    const touch = new AbortController()
    this.#touch = touch
    this.#ignoresClick = false
    const { clientX, clientY } = finger
    const onMove = (at: { readonly clientX: number; readonly clientY: number } | undefined) => {
      if (!at) return
      if (this.#drag) this.#moveTo(at.clientY)
      else if (Math.hypot(at.clientX - clientX, at.clientY - clientY) > tolerancePx) {
        if (this.host.startedBy === 'handle') this.#startDrag(element, clientY)
        else this.#endDrag('cancelled')
      }
    }
    const options = { passive: true, signal: touch.signal }
    if (type === 'mousedown') {
      addEventListener('mousemove', onMove, options)
      addEventListener('mouseup', () => this.#endDrag('dropped'), options)
    } else {
      // Listen on `target`, not on the window: touch events go to the element where the touch started, even if it was
      // removed from the page.
      const onTouchMove = (event: Event) => {
        onMove((event as TouchEvent).touches[0])
        // Prevents other gestures, such as pull to refresh.
        if (this.#drag) event.stopPropagation()
      }
      target.addEventListener('touchmove', onTouchMove, options)
      target.addEventListener('touchend', () => this.#endDrag('dropped'), options)
      target.addEventListener('touchcancel', () => this.#endDrag('cancelled'), options)
    }
    // If the list is still scrolling, a touch only stops it. Such a touch isn't a long press on the entry that happens
    // to be under the finger.
    const stopsScrolling = performance.now() - this.#scrolledAtMs < scrollingMs
    if (this.host.startedBy === 'press' && !stopsScrolling)
      this.#pressTimer = setTimeout(() => this.#startDrag(element, clientY), pressMs)
  }

  #startDrag(element: HTMLElement, y: number): void {
    const { scroller, list } = this.host
    const key = element.dataset.sortKey ?? ''
    const entries = this.host.getMovableEntries(key)
    const from = entries?.findIndex(entry => entry.key === key) ?? -1
    const [first, last] = [entries?.[0], entries?.at(-1)]
    if (!entries || !first || !last || from < 0 || entries.length < 2) {
      this.#endDrag('cancelled')
      return
    }
    vibrateBriefly()
    scroller.style.overflowY = 'hidden'
    const view = scroller.getBoundingClientRect()
    const listTop = list.getBoundingClientRect().top - view.top + scroller.scrollTop
    const edge = view.height * edgeShare
    const reach = [listTop + first.start - edge, listTop + last.start + last.size - view.height + edge] as const
    const sorting = { entries, from, to: from }
    this.#drag = { element, startY: y, startScroll: scroller.scrollTop, reach, view, y, sorting }
    element.dataset.held = ''
    this.host.show(sorting)
    this.#scrollAtEdges(this.#drag, performance.now())
  }

  #moveTo(y: number): void {
    const drag = this.#drag
    if (!drag) return
    drag.y = y
    this.#update(drag)
  }

  #update(drag: Drag): void {
    const { element, sorting } = drag
    const movedPx = drag.y - drag.startY + this.host.scroller.scrollTop - drag.startScroll
    element.style.translate = `0 ${movedPx}px`
    const to = getDragTargetIndex(sorting.entries, sorting.from, movedPx)
    if (to === sorting.to) return
    drag.sorting = { ...sorting, to }
    this.host.show(drag.sorting)
  }

  #scrollAtEdges(drag: Drag, previousMs: number): void {
    requestAnimationFrame(nowMs => {
      if (this.#drag !== drag) return
      const { view, y, reach } = drag
      const { scroller, list } = this.host
      const edge = view.height * edgeShare
      const intoTop = (view.top + edge - y) / edge
      const intoBottom = (y - view.bottom + edge) / edge
      const depth = Math.min(1, Math.max(intoTop, intoBottom))
      const hasMoved = Math.abs(y - drag.startY) > tolerancePx
      let isScrolling = false
      if (depth > 0 && hasMoved) {
        const step = Math.max(1, Math.round(edgePxPerMs * (1 + 3 * depth) * Math.min(nowMs - previousMs, 100)))
        const previousTop = scroller.scrollTop
        if (intoTop > 0) scroller.scrollTop = Math.min(previousTop, Math.max(previousTop - step, reach[0]))
        else scroller.scrollTop = Math.max(previousTop, Math.min(previousTop + step, reach[1]))
        isScrolling = scroller.scrollTop !== previousTop
        if (isScrolling) this.#update(drag)
      }
      // Switches off animations while the list scrolls: old phones are too slow for them.
      list.toggleAttribute('data-scrolling', isScrolling)
      this.#scrollAtEdges(drag, nowMs)
    })
  }

  #endDrag(outcome: 'dropped' | 'cancelled'): void {
    clearTimeout(this.#pressTimer)
    this.#touch?.abort()
    this.#touch = undefined
    const drag = this.#drag
    if (!drag) return
    this.#drag = undefined
    this.#ignoresClick = true
    this.host.scroller.style.overflowY = ''
    this.host.list.removeAttribute('data-scrolling')
    const sorting = outcome === 'dropped' ? drag.sorting : { ...drag.sorting, to: drag.sorting.from }
    if (sorting !== drag.sorting) this.host.show(sorting)
    this.#settle(drag.element, sorting)
  }

  /** Animates the dropped entry to its new place. The order of the list changes after the animation. */
  #settle(element: HTMLElement, sorting: ListItemDragState): void {
    const { entries, from, to } = sorting
    const moved = entries[from]
    const landing = getListItemDropBounds(sorting)
    element.dataset.held = 'settling'
    element.style.translate = `0 ${(landing?.start ?? 0) - (moved?.start ?? 0)}px`
    const end = () => {
      clearTimeout(timer)
      this.#finishSettling = undefined
      this.#ignoresClick = false
      const isMoved = moved && to !== from
      this.host.end(isMoved ? { key: moved.key, before: entries[to > from ? to + 1 : to]?.key } : undefined)
      delete element.dataset.held
      element.style.translate = ''
    }
    const timer = setTimeout(end, settleMs)
    this.#finishSettling = end
    if (this.#listeners.signal.aborted) end()
  }
}
