import { tick } from '../../platform/haptics'
import { type Entry, landingOf, placeOver, type Sorting } from './sorted'

export interface SortHost {
  /** Holds the entries, each marked with `data-sort-key`. */
  readonly list: HTMLElement
  readonly scroller: HTMLElement
  /** An entry is taken by a long press anywhere on it, or at once by its `data-sort-handle`. */
  readonly takenBy: 'press' | 'handle'
  /** What the entry can trade places with, itself included. Without an answer it stays where it is. */
  lift(key: string): readonly Entry[] | undefined
  show(sorting: Sorting): void
  /** It lies still again, and still marked with `data-held`. It has another place if it was `moved`. */
  end(moved: Moved | undefined): void
}

export interface Moved {
  readonly key: string
  /** In front of which entry it landed; behind the last one without any. */
  readonly before: string | undefined
}

const pressMs = 500
/** Below that a finger rests. */
const slackPx = 8
const settleMs = 150
const glideMs = 100
/** The outer parts of the list that make it scroll, slowly at first and four times as fast at the very edge. */
const edgeShare = 0.2
const edgePxPerMs = 25 / 80

interface Held {
  readonly element: HTMLElement
  readonly startY: number
  readonly startScroll: number
  /** How far the list may scroll without losing sight of all places that the entry can take. */
  readonly reach: readonly [top: number, bottom: number]
  readonly view: DOMRect
  y: number
  sorting: Sorting
}

/**
 * Sorting by finger or mouse: an entry follows the finger, the others make room, and the list scrolls at its edges. No
 * script stands between a finger and the list's own scrolling: what is taken holds the list still by its overflow.
 */
export class SortGesture {
  readonly #closing = new AbortController()
  #touch: AbortController | undefined
  #pressing: ReturnType<typeof setTimeout> | undefined
  #held: Held | undefined
  #settling: (() => void) | undefined
  #isClickDue = false
  #scrolledAtMs = Number.NEGATIVE_INFINITY

  constructor(private readonly host: SortHost) {
    const { list, scroller } = host
    const { signal } = this.#closing
    const noteScroll = () => {
      this.#scrolledAtMs = performance.now()
    }
    scroller.addEventListener('scroll', noteScroll, { passive: true, signal })
    list.addEventListener('touchstart', event => this.#begin(event, event.touches), { passive: true, signal })
    list.addEventListener('mousedown', event => event.button === 0 && this.#begin(event, [event]), { signal })
    list.addEventListener('contextmenu', event => this.#touch && event.preventDefault(), { signal })
    list.addEventListener('dragstart', event => event.preventDefault(), { signal })
    // Letting go is no tap on what lies under the finger.
    const swallow = (event: Event) => {
      if (!this.#isClickDue) return
      event.stopPropagation()
      event.preventDefault()
    }
    list.addEventListener('click', swallow, { capture: true, signal })
  }

  dispose(): void {
    this.#closing.abort()
    this.#settling?.()
    this.#letGo('cancelled')
  }

  #begin({ target, type }: Event, fingers: ArrayLike<{ readonly clientX: number; readonly clientY: number }>): void {
    const [finger] = Array.from(fingers)
    // A second finger puts it back.
    this.#letGo('cancelled')
    if (!finger || fingers.length > 1 || this.#settling || !(target instanceof Element)) return
    const element = target.closest<HTMLElement>('[data-sort-key]')
    if (!element || (this.host.takenBy === 'handle' && !target.closest('[data-sort-handle]'))) return

    const touch = new AbortController()
    this.#touch = touch
    this.#isClickDue = false
    const { clientX, clientY } = finger
    const follow = (at: { readonly clientX: number; readonly clientY: number } | undefined) => {
      if (!at) return
      if (this.#held) this.#moveTo(at.clientY)
      else if (Math.hypot(at.clientX - clientX, at.clientY - clientY) > slackPx) {
        if (this.host.takenBy === 'handle') this.#lift(element, clientY)
        else this.#letGo('cancelled')
      }
    }
    const options = { passive: true, signal: touch.signal }
    if (type === 'mousedown') {
      addEventListener('mousemove', follow, options)
      addEventListener('mouseup', () => this.#letGo('dropped'), options)
    } else {
      // Where the finger came down hears of it also when it has left the page meanwhile.
      const followTouch = (event: Event) => {
        follow((event as TouchEvent).touches[0])
        // Nobody else shall take it for a pull or a swipe.
        if (this.#held) event.stopPropagation()
      }
      target.addEventListener('touchmove', followTouch, options)
      target.addEventListener('touchend', () => this.#letGo('dropped'), options)
      target.addEventListener('touchcancel', () => this.#letGo('cancelled'), options)
    }
    // A finger that stops a gliding list wants to look, not to take what happens to lie there.
    const isStop = performance.now() - this.#scrolledAtMs < glideMs
    if (this.host.takenBy === 'press' && !isStop)
      this.#pressing = setTimeout(() => this.#lift(element, clientY), pressMs)
  }

  #lift(element: HTMLElement, y: number): void {
    const { scroller, list } = this.host
    const key = element.dataset.sortKey ?? ''
    const entries = this.host.lift(key)
    const from = entries?.findIndex(entry => entry.key === key) ?? -1
    const [first, last] = [entries?.[0], entries?.at(-1)]
    if (!entries || !first || !last || from < 0 || entries.length < 2) {
      this.#letGo('cancelled')
      return
    }
    tick()
    scroller.style.overflowY = 'hidden'
    const view = scroller.getBoundingClientRect()
    const listTop = list.getBoundingClientRect().top - view.top + scroller.scrollTop
    const edge = view.height * edgeShare
    const reach = [listTop + first.start - edge, listTop + last.start + last.size - view.height + edge] as const
    const sorting = { entries, from, to: from }
    this.#held = { element, startY: y, startScroll: scroller.scrollTop, reach, view, y, sorting }
    element.dataset.held = ''
    this.host.show(sorting)
    this.#scrollAtEdges(this.#held, performance.now())
  }

  #moveTo(y: number): void {
    const held = this.#held
    if (!held) return
    held.y = y
    this.#follow(held)
  }

  #follow(held: Held): void {
    const { element, sorting } = held
    const movedPx = held.y - held.startY + this.host.scroller.scrollTop - held.startScroll
    element.style.translate = `0 ${movedPx}px`
    const to = placeOver(sorting.entries, sorting.from, movedPx)
    if (to === sorting.to) return
    held.sorting = { ...sorting, to }
    this.host.show(held.sorting)
  }

  #scrollAtEdges(held: Held, formerMs: number): void {
    requestAnimationFrame(nowMs => {
      if (this.#held !== held) return
      const { view, y, reach } = held
      const { scroller, list } = this.host
      const edge = view.height * edgeShare
      const intoTop = (view.top + edge - y) / edge
      const intoBottom = (y - view.bottom + edge) / edge
      const depth = Math.min(1, Math.max(intoTop, intoBottom))
      const hasMoved = Math.abs(y - held.startY) > slackPx
      let isScrolling = false
      if (depth > 0 && hasMoved) {
        const step = Math.max(1, Math.round(edgePxPerMs * (1 + 3 * depth) * Math.min(nowMs - formerMs, 100)))
        const former = scroller.scrollTop
        if (intoTop > 0) scroller.scrollTop = Math.min(former, Math.max(former - step, reach[0]))
        else scroller.scrollTop = Math.max(former, Math.min(former + step, reach[1]))
        isScrolling = scroller.scrollTop !== former
        if (isScrolling) this.#follow(held)
      }
      // What flies past needn't make room softly, which old phones can't draw in time.
      list.toggleAttribute('data-scrolling', isScrolling)
      this.#scrollAtEdges(held, nowMs)
    })
  }

  #letGo(how: 'dropped' | 'cancelled'): void {
    clearTimeout(this.#pressing)
    this.#touch?.abort()
    this.#touch = undefined
    const held = this.#held
    if (!held) return
    this.#held = undefined
    this.#isClickDue = true
    this.host.scroller.style.overflowY = ''
    this.host.list.removeAttribute('data-scrolling')
    const sorting = how === 'dropped' ? held.sorting : { ...held.sorting, to: held.sorting.from }
    if (sorting !== held.sorting) this.host.show(sorting)
    this.#settle(held.element, sorting)
  }

  /** It glides the last bit to its place, and only then the list changes. */
  #settle(element: HTMLElement, sorting: Sorting): void {
    const { entries, from, to } = sorting
    const moved = entries[from]
    const landing = landingOf(sorting)
    element.dataset.held = 'settling'
    element.style.translate = `0 ${(landing?.start ?? 0) - (moved?.start ?? 0)}px`
    const end = () => {
      clearTimeout(timer)
      this.#settling = undefined
      this.#isClickDue = false
      const isMoved = moved && to !== from
      this.host.end(isMoved ? { key: moved.key, before: entries[to > from ? to + 1 : to]?.key } : undefined)
      delete element.dataset.held
      element.style.translate = ''
    }
    const timer = setTimeout(end, settleMs)
    this.#settling = end
    if (this.#closing.signal.aborted) end()
  }
}
