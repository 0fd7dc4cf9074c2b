/** The position of a moving element: named numbers, for example `{ x, y, scale }`. */
type Position = Readonly<Record<string, number>>

export interface ElementTransform {
  readonly element: HTMLElement
  readonly transform: string
}

interface Glide<P> {
  readonly from: P
  readonly to: P
  readonly animations: readonly Animation[]
}

const easeOut = 'cubic-bezier(0.2, 0.8, 0.3, 1)'

/**
 * Moves elements by setting their transforms directly, without React. Animations run on the browser's compositor, so
 * they stay smooth when the page is busy. They can be stopped at any moment.
 */
export class ElementTransformAnimator<P extends Position> {
  #at: P
  #glide: Glide<P> | undefined

  constructor(
    start: P,
    /**
     * Returns the elements to move and their transforms. An element's transform must always consist of the same CSS
     * functions, so that the browser can animate between two values.
     */
    private readonly draw: (at: P) => readonly ElementTransform[],
  ) {
    this.#at = start
  }

  get at(): P {
    if (!this.#glide) return this.#at
    const { from, to, animations } = this.#glide
    const progress = animations[0]?.effect?.getComputedTiming().progress ?? 1
    const between = Object.keys(to).map(key => [key, interpolate(from[key] ?? 0, to[key] ?? 0, progress)])
    return Object.fromEntries(between) as P
  }

  /** Stops an animation at its current position. */
  stop(): P {
    if (this.#glide) this.moveTo(this.at)
    return this.#at
  }

  moveTo(at: P): void {
    const animations = this.#glide?.animations ?? []
    this.#glide = undefined
    this.#at = at
    for (const { element, transform } of this.draw(at)) element.style.transform = transform
    for (const animation of animations) animation.cancel()
  }

  glideTo(to: P, durationMs: number): void {
    const from = this.at
    const starts = this.draw(from)
    this.moveTo(to)
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
    const animations = this.draw(to).map(({ element, transform }, index) => {
      const frames = [{ transform: starts[index]?.transform ?? transform }, { transform }]
      return element.animate(frames, { duration: durationMs, easing: easeOut })
    })
    const glide = { from, to, animations }
    this.#glide = glide
    animations[0]?.addEventListener('finish', () => {
      if (this.#glide === glide) this.#glide = undefined
    })
  }
}

const interpolate = (from: number, to: number, progress: number): number => from + (to - from) * progress
