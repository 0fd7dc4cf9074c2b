import type { GestureHandlers } from '../../widgets/touch/gestures'
import {
  defaultImageZoom,
  getZoomDuringPinch,
  type ImageZoomAndPosition,
  isZoomed,
  type PinchPosition,
  type SizeInPixels,
  type TouchPoint,
} from '../../widgets/touch/zoom'
import { ElementTransformAnimator } from './element_transform_animator'
import { getOverscrollOffset } from './media_gesture_rules'
import {
  clampPanoramaPosition,
  countCopiesToFillView,
  getMaxPanoramaFlingDistance,
  getPanoramaPartPositions,
  getPanoramaPartWidth,
  type PanoramaViewportAndParts,
  zoomPanoramaAtPoint,
} from './panorama_rules'

/** After a fling, the panorama glides as far as it would move in this time at the speed of the finger. */
const glideMs = 350
const settleMs = 260

/** Handles the gestures on a panorama: drag, pinch and fling. Moves the elements directly, without React. */
export class PanoramaGestures implements GestureHandlers {
  readonly #motion = new ElementTransformAnimator<{ x: number; y: number; scale: number }>(
    { ...defaultImageZoom },
    ({ x, y, scale }) =>
      this.#strip ? [{ element: this.#strip, transform: `translate(${x}px, ${y}px) scale(${scale})` }] : [],
  )
  #strip: HTMLElement | undefined
  #panorama: PanoramaViewportAndParts
  #partPositions: readonly number[] = []
  #gestureStart: ImageZoomAndPosition = defaultImageZoom
  #pinch: PinchPosition | undefined
  /** Index of the photo that is at the left edge when the panorama opens. Undefined after the first layout. */
  #start: number | undefined

  constructor(
    parts: number,
    isEndless: boolean,
    start: number,
    private readonly largest: number,
  ) {
    this.#panorama = { view: { width: 1, height: 1 }, parts, isEndless }
    this.#start = start
  }

  readonly attach = (strip: HTMLElement | null): void => {
    this.#strip = strip ?? undefined
    this.#partPositions = []
    if (strip) this.#moveTo(this.#motion.at)
  }

  /**
   * Adapts the panorama to the size of the view. Returns how many copies of an endless panorama are needed to fill
   * the view.
   */
  layOut(view: SizeInPixels): number {
    const previousWidth = getPanoramaPartWidth(this.#panorama)
    const { x, scale } = this.#motion.at
    this.#panorama = { ...this.#panorama, view }
    const parts = this.#start ?? -x / (previousWidth * scale)
    this.#start = undefined
    this.#partPositions = []
    this.#moveTo(
      clampPanoramaPosition({ x: -parts * getPanoramaPartWidth(this.#panorama), y: 0, scale: 1 }, this.#panorama),
    )
    return countCopiesToFillView(this.#panorama)
  }

  /** Moves the panorama sideways. `by` is the distance in widths of one photo. */
  turn(by: number): void {
    const { x, y, scale } = this.#motion.at
    this.#glideTo({ x: x - by * getPanoramaPartWidth(this.#panorama) * scale, y, scale }, settleMs)
  }

  onDown(): void {
    this.#motion.stop()
  }

  onDragStart(): void {
    this.#gestureStart = this.#motion.at
    this.#pinch = undefined
  }

  onDrag(by: TouchPoint): void {
    const wanted = { ...this.#gestureStart, x: this.#gestureStart.x + by.x, y: this.#gestureStart.y + by.y }
    const inside = clampPanoramaPosition(wanted, this.#panorama)
    this.#moveTo({ ...inside, x: inside.x + getOverscrollOffset(wanted.x - inside.x, this.#panorama.view.width) })
  }

  onPinchStart(pinch: PinchPosition): void {
    this.#gestureStart = this.#motion.at
    this.#pinch = pinch
  }

  onPinch(pinch: PinchPosition): void {
    if (this.#pinch) this.#moveTo(getZoomDuringPinch(this.#gestureStart, this.#pinch, pinch, this.largest))
  }

  onRelease(speed: TouchPoint): void {
    const at = this.#motion.at
    const scale = Math.min(Math.max(at.scale, 1), this.largest)
    const { width, height } = this.#panorama.view
    const settled =
      scale === at.scale ? at : zoomPanoramaAtPoint(at, this.#pinch ?? { x: width / 2, y: height / 2 }, scale)
    const isThrown = Math.hypot(speed.x, speed.y) > 0.05
    this.#glideTo(
      { x: settled.x + speed.x * glideMs, y: settled.y + speed.y * glideMs, scale },
      isThrown ? 2 * glideMs : settleMs,
    )
  }

  onTap(): void {}

  onDoubleTap(at: TouchPoint): void {
    const current = this.#motion.at
    this.#glideTo(zoomPanoramaAtPoint(current, at, isZoomed(current) ? 1 : this.largest), settleMs)
  }

  #moveTo(at: ImageZoomAndPosition): void {
    this.#positionParts(at, at)
    this.#motion.moveTo({ ...at })
  }

  #glideTo(target: ImageZoomAndPosition, durationMs: number): void {
    const from = this.#motion.at
    const maxDistance = getMaxPanoramaFlingDistance(this.#panorama, Math.min(from.scale, target.scale))
    const x =
      from.scale === target.scale ? from.x + Math.min(Math.max(target.x - from.x, -maxDistance), maxDistance) : target.x
    const to = clampPanoramaPosition({ ...target, x }, this.#panorama)
    if (to.x === from.x && to.y === from.y && to.scale === from.scale) return
    this.#positionParts(from.scale === to.scale ? from : to, to)
    this.#motion.glideTo({ ...to }, durationMs)
  }

  /** Positions the parts of the panorama. Updates only the parts whose position has changed. */
  #positionParts(from: ImageZoomAndPosition, to: ImageZoomAndPosition): void {
    const positions = getPanoramaPartPositions(this.#panorama, from, to)
    const parts = this.#strip?.children ?? []
    positions.forEach((position, index) => {
      const part = parts[index]
      if (position !== this.#partPositions[index] && part instanceof HTMLElement) part.style.left = `${position}px`
    })
    this.#partPositions = positions
  }
}
