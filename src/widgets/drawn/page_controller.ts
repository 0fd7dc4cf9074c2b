import { BehaviorSubject } from 'rxjs'
import type { Value } from '../../kernel/state'

type Turn = (page: number, isSmooth: boolean) => void

/** How far the arrows and other controls still let the pages slide; a longer way is taken in one step. */
const slidesAtMost = 3

/**
 * Where a row of pages stands, also between two of them, and the way to turn it from outside. For a heading that fades
 * while the finger drags, subscribe to the position; for the page alone read it through `toPage`.
 */
export class PageController {
  readonly #position: BehaviorSubject<number>
  #turn: Turn | undefined

  constructor(page = 0) {
    this.#position = new BehaviorSubject(page)
  }

  get position(): Value<number> {
    return this.#position
  }

  get page(): number {
    return toPage(this.#position.value)
  }

  turnTo(page: number): void {
    const isFar = Math.abs(page - this.#position.value) > slidesAtMost
    if (this.#turn && !isFar && !matchMedia('(prefers-reduced-motion: reduce)').matches) this.#turn(page, true)
    else this.jumpTo(page)
  }

  jumpTo(page: number): void {
    this.moved(page)
    this.#turn?.(page, false)
  }

  /** For the pages themselves. Answers how to let go of them. */
  attach(turn: Turn): () => void {
    this.#turn = turn
    return () => {
      if (this.#turn === turn) this.#turn = undefined
    }
  }

  moved(position: number): void {
    if (position !== this.#position.value) this.#position.next(position)
  }
}

export const toPage = (position: number): number => Math.round(position)
