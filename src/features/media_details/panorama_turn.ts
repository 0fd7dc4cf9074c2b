import { BehaviorSubject } from 'rxjs'
import type { Value } from '../../kernel/state'
import { Motion } from './motion'

/** `track` holds a panorama's parts side by side, `frame` marks on the strip below which of them is to be seen. */
type Part = 'track' | 'frame'

const turnMs = 150

/** Which part of a panorama is on the screen. Between two of them it is a broken number. */
export class PanoramaTurn {
  readonly #elements: Partial<Record<Part, HTMLElement>> = {}
  readonly #position: BehaviorSubject<number>
  readonly #motion: Motion<{ at: number }>

  constructor(
    private readonly count: number,
    start: number,
  ) {
    this.#position = new BehaviorSubject(start)
    this.#motion = new Motion({ at: start }, ({ at }) => [
      ...this.#drawn('track', `translateX(${-100 * at}%)`),
      ...this.#drawn('frame', `translateX(${100 * at}%)`),
    ])
  }

  readonly refs = {
    track: (element: HTMLElement | null) => this.#attach('track', element),
    frame: (element: HTMLElement | null) => this.#attach('frame', element),
  }

  /** Where it is, or where it is about to be. */
  get position(): Value<number> {
    return this.#position
  }

  /** Follows a finger. */
  moveTo(position: number): void {
    const at = this.#inside(position)
    this.#motion.moveTo({ at })
    this.#position.next(at)
  }

  glideTo(position: number): void {
    const at = this.#inside(position)
    this.#motion.glideTo({ at }, turnMs)
    this.#position.next(at)
  }

  #inside(position: number): number {
    return Math.min(Math.max(position, 0), this.count - 1)
  }

  #attach(part: Part, element: HTMLElement | null): void {
    if (!element) {
      delete this.#elements[part]
      return
    }
    this.#elements[part] = element
    this.#motion.moveTo(this.#motion.at)
  }

  #drawn(part: Part, transform: string) {
    const element = this.#elements[part]
    return element ? [{ element, transform }] : []
  }
}
