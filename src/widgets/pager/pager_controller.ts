import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../../kernel/state'

type Turn = (page: number, isSmooth: boolean) => void

/** The most pages that `turnTo` scrolls through. For longer distances, it jumps. */
const maxScrolledPages = 3

/**
 * Scroll position of a pager, and methods to change it. Between two pages, `position` is a fraction. For effects that
 * follow the finger, subscribe to `position`. If you only need the current page, read `position` through
 * `getNearestPageIndex`.
 */
export class PagerController {
  readonly #position: BehaviorSubject<number>
  #turn: Turn | undefined

  constructor(page = 0) {
    this.#position = new BehaviorSubject(page)
  }

  get position(): ObservableValue<number> {
    return this.#position
  }

  get page(): number {
    return getNearestPageIndex(this.#position.value)
  }

  turnTo(page: number): void {
    const isFar = Math.abs(page - this.#position.value) > maxScrolledPages
    if (this.#turn && !isFar && !matchMedia('(prefers-reduced-motion: reduce)').matches) this.#turn(page, true)
    else this.jumpTo(page)
  }

  jumpTo(page: number): void {
    this.setPosition(page)
    this.#turn?.(page, false)
  }

  /** Connects the pager. Returns a function that disconnects it. */
  attach(turn: Turn): () => void {
    this.#turn = turn
    return () => {
      if (this.#turn === turn) this.#turn = undefined
    }
  }

  setPosition(position: number): void {
    if (position !== this.#position.value) this.#position.next(position)
  }
}

export const getNearestPageIndex = (position: number): number => Math.round(position)
