import type { Touched } from '../../widgets/touch/fingers'
import { afterPinch, atRest, isZoomed, type Pinch, type Point, type Size, type Zoom } from '../../widgets/touch/zoom'
import { Motion } from './motion'
import { type Around, copiesOf, keepAround, longestGlide, partWidth, placesAround, zoomAround } from './panorama_rules'
import { rubber } from './stage_rules'

/** A thrown panorama glides on for about this long. */
const glideMs = 350
const settleMs = 260

/** Looks around in a panorama: fingers turn it, enlarge it and throw it. Writes to the elements, past React. */
export class PanoramaSurface implements Touched {
  readonly #motion = new Motion<{ x: number; y: number; scale: number }>({ ...atRest }, ({ x, y, scale }) =>
    this.#strip ? [{ element: this.#strip, transform: `translate(${x}px, ${y}px) scale(${scale})` }] : [],
  )
  #strip: HTMLElement | undefined
  #around: Around
  #places: readonly number[] = []
  #begun: Zoom = atRest
  #pinch: Pinch | undefined
  /** In parts, at the left edge; undefined once it has been laid out. */
  #start: number | undefined

  constructor(
    parts: number,
    isEndless: boolean,
    start: number,
    private readonly largest: number,
  ) {
    this.#around = { view: { width: 1, height: 1 }, parts, isEndless }
    this.#start = start
  }

  readonly attach = (strip: HTMLElement | null): void => {
    this.#strip = strip ?? undefined
    this.#places = []
    if (strip) this.#moveTo(this.#motion.at)
  }

  /** Gives how many times the parts have to be there. */
  layOut(view: Size): number {
    const former = partWidth(this.#around)
    const { x, scale } = this.#motion.at
    this.#around = { ...this.#around, view }
    const parts = this.#start ?? -x / (former * scale)
    this.#start = undefined
    this.#places = []
    this.#moveTo(keepAround({ x: -parts * partWidth(this.#around), y: 0, scale: 1 }, this.#around))
    return copiesOf(this.#around)
  }

  /** By so many parts, for those who have no finger on it. */
  turn(by: number): void {
    const { x, y, scale } = this.#motion.at
    this.#glideTo({ x: x - by * partWidth(this.#around) * scale, y, scale }, settleMs)
  }

  onDown(): void {
    this.#motion.catch()
  }

  onDragStart(): void {
    this.#begun = this.#motion.at
    this.#pinch = undefined
  }

  onDrag(by: Point): void {
    const wanted = { ...this.#begun, x: this.#begun.x + by.x, y: this.#begun.y + by.y }
    const inside = keepAround(wanted, this.#around)
    this.#moveTo({ ...inside, x: inside.x + rubber(wanted.x - inside.x, this.#around.view.width) })
  }

  onPinchStart(pinch: Pinch): void {
    this.#begun = this.#motion.at
    this.#pinch = pinch
  }

  onPinch(pinch: Pinch): void {
    if (this.#pinch) this.#moveTo(afterPinch(this.#begun, this.#pinch, pinch, this.largest))
  }

  onRelease(speed: Point): void {
    const at = this.#motion.at
    const scale = Math.min(Math.max(at.scale, 1), this.largest)
    const { width, height } = this.#around.view
    const settled = scale === at.scale ? at : zoomAround(at, this.#pinch ?? { x: width / 2, y: height / 2 }, scale)
    const isThrown = Math.hypot(speed.x, speed.y) > 0.05
    this.#glideTo(
      { x: settled.x + speed.x * glideMs, y: settled.y + speed.y * glideMs, scale },
      isThrown ? 2 * glideMs : settleMs,
    )
  }

  onTap(): void {}

  onDoubleTap(at: Point): void {
    const now = this.#motion.at
    this.#glideTo(zoomAround(now, at, isZoomed(now) ? 1 : this.largest), settleMs)
  }

  #moveTo(at: Zoom): void {
    this.#lay(at, at)
    this.#motion.moveTo({ ...at })
  }

  #glideTo(wanted: Zoom, durationMs: number): void {
    const from = this.#motion.at
    const most = longestGlide(this.#around, Math.min(from.scale, wanted.scale))
    const x = from.scale === wanted.scale ? from.x + Math.min(Math.max(wanted.x - from.x, -most), most) : wanted.x
    const to = keepAround({ ...wanted, x }, this.#around)
    if (to.x === from.x && to.y === from.y && to.scale === from.scale) return
    this.#lay(from.scale === to.scale ? from : to, to)
    this.#motion.glideTo({ ...to }, durationMs)
  }

  /** Only what has changed its side is touched. */
  #lay(from: Zoom, to: Zoom): void {
    const places = placesAround(this.#around, from, to)
    const parts = this.#strip?.children ?? []
    places.forEach((place, index) => {
      const part = parts[index]
      if (place !== this.#places[index] && part instanceof HTMLElement) part.style.left = `${place}px`
    })
    this.#places = places
  }
}
