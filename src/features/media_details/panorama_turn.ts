import { BehaviorSubject } from 'rxjs'
import type { Value } from '../../kernel/state'
import { Motion } from './motion'

/** `track` holds a panorama's parts side by side, `frame` marks on the strip below which of them is to be seen. */
type Part = 'track' | 'frame'

const turnMs = 150
/** A finger that rests for so long has found what it was looking for. */
const restsAfterMs = 100

/** Which part of a panorama is on the screen. Between two of them it is a broken number. */
export class PanoramaTurn {
  readonly #elements: Partial<Record<Part, HTMLElement>> = {}
  readonly #position: BehaviorSubject<number>
  readonly #settled: BehaviorSubject<number>
  readonly #motion: Motion<{ at: number }>
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly count: number,
    start: number,
  ) {
    this.#position = new BehaviorSubject(start)
    this.#settled = new BehaviorSubject(start)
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

  /** The same without what a finger only passes: nothing of that is worth loading, or may hold the finger up. */
  get settled(): Value<number> {
    return this.#settled
  }

  moveTo(position: number): void {
    this.#motion.moveTo({ at: this.#publish(position) })
    this.settle()
  }

  glideTo(position: number): void {
    this.#motion.glideTo({ at: this.#publish(position) }, turnMs)
    this.settle()
  }

  /** Goes along with a finger, until `settle`. */
  follow(position: number): void {
    // A layer of its own moves without being drawn anew; at rest it would keep an enlarged picture from being sharp.
    this.#elements.track?.style.setProperty('will-change', 'transform')
    this.#motion.moveTo({ at: this.#publish(position) })
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.#settled.next(this.#position.value), restsAfterMs)
  }

  settle(): void {
    clearTimeout(this.#timer)
    this.#elements.track?.style.removeProperty('will-change')
    this.#settled.next(this.#position.value)
  }

  #publish(position: number): number {
    const at = Math.min(Math.max(position, 0), this.count - 1)
    this.#position.next(at)
    return at
  }

  #attach(part: Part, element: HTMLElement | null): void {
    if (!element) {
      clearTimeout(this.#timer)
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
