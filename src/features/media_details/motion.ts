/** Where something is: one number for each way that it can move. */
type Place = Readonly<Record<string, number>>

export interface Drawn {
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
 * Moves elements by their transforms, past React. While it glides by itself the browser's compositor does the work, so
 * it stays smooth when the page is busy; and it can be caught at any moment.
 */
export class Motion<P extends Place> {
  #at: P
  #glide: Glide<P> | undefined

  constructor(
    start: P,
    /** The elements that show the place; their transforms must be made of the same functions each time. */
    private readonly draw: (at: P) => readonly Drawn[],
  ) {
    this.#at = start
  }

  get at(): P {
    if (!this.#glide) return this.#at
    const { from, to, animations } = this.#glide
    const progress = animations[0]?.effect?.getComputedTiming().progress ?? 1
    const between = Object.keys(to).map(key => [key, mix(from[key] ?? 0, to[key] ?? 0, progress)])
    return Object.fromEntries(between) as P
  }

  /** Stops where it is just now. */
  catch(): P {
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

const mix = (from: number, to: number, progress: number): number => from + (to - from) * progress
