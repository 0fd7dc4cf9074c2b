import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../../kernel/state'
import { ElementTransformAnimator } from './element_transform_animator'

/**
 * The elements that move: `track` contains the large images of all parts, side by side. `frame` marks the visible
 * part in the strip of small images.
 */
type Part = 'track' | 'frame'

const turnMs = 150
/** If the finger rests for this long, the visible part is loaded. */
const settleDelayMs = 100

/**
 * Controls which part of a panorama is on the screen. While the view is between two parts, the position is a fraction,
 * such as 1.5.
 */
export class PanoramaScroller {
  readonly #elements: Partial<Record<Part, HTMLElement>> = {}
  readonly #position: BehaviorSubject<number>
  readonly #settled: BehaviorSubject<number>
  readonly #motion: ElementTransformAnimator<{ at: number }>
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly count: number,
    start: number,
  ) {
    this.#position = new BehaviorSubject(start)
    this.#settled = new BehaviorSubject(start)
    this.#motion = new ElementTransformAnimator({ at: start }, ({ at }) => [
      ...this.#transforms('track', `translateX(${-100 * at}%)`),
      ...this.#transforms('frame', `translateX(${100 * at}%)`),
    ])
  }

  readonly refs = {
    track: (element: HTMLElement | null) => this.#attach('track', element),
    frame: (element: HTMLElement | null) => this.#attach('frame', element),
  }

  /** The position, counted in parts of the panorama. During an animation, this is already the final position. */
  get position(): ObservableValue<number> {
    return this.#position
  }

  /**
   * Like `position`, but doesn't change while the user is quickly dragging the panorama. This position determines
   * which images are loaded, because loading every image on the way would slow down the drag.
   */
  get settled(): ObservableValue<number> {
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

  /** Moves the panorama while the user drags it. Call `settle` when the drag ends. */
  follow(position: number): void {
    // Give the moving panorama its own layer, so that the browser doesn't repaint it. `settle` removes the layer,
    // because it makes zoomed images blurry.
    this.#elements.track?.style.setProperty('will-change', 'transform')
    this.#motion.moveTo({ at: this.#publish(position) })
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.#settled.next(this.#position.value), settleDelayMs)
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

  #transforms(part: Part, transform: string) {
    const element = this.#elements[part]
    return element ? [{ element, transform }] : []
  }
}
