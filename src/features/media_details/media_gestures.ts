import { BehaviorSubject, Subject } from 'rxjs'
import type { ObservableValue } from '../../kernel/state'
import { type GestureHandlers, watchGestures } from '../../widgets/touch/gestures'
import {
  defaultImageZoom,
  getImageSizeToFitFrame,
  getZoomAfterDoubleTap,
  getZoomAfterPinchEnd,
  getZoomAfterResize,
  getZoomDuringPinch,
  type ImageFrameLayout,
  type ImageZoomAndPosition,
  isZoomed,
  keepZoomedImageInFrame,
  type PinchPosition,
  type SizeInPixels,
  type TouchPoint,
} from '../../widgets/touch/zoom'
import { type ElementTransform, ElementTransformAnimator } from './element_transform_animator'
import {
  defaultImageAspectRatio,
  getInformationPanelOffsetAfterDrag,
  getOpenInformationPanelHeight,
  getOverscrollOffset,
  getPageChangeAfterDrag,
} from './media_gesture_rules'

/** The pages that the user swipes through. */
interface Pages {
  readonly canStep: (by: -1 | 1) => boolean
  /** Switches to the next or previous page. When this function returns, the new page is already rendered. */
  readonly step: (by: -1 | 1) => void
  readonly largestZoom: () => number
}

/**
 * The elements that gestures move. `track` contains the pages side by side, and `picture` is the current page, which
 * can be zoomed. `sheet` is the information panel, and `text` is the panel's scrolling content. `lift` moves the
 * pages up when the panel opens.
 */
type Part = 'track' | 'lift' | 'sheet' | 'text' | 'picture'
type Gesture = 'nothing' | 'paging' | 'pulling' | 'panning' | 'pinching'

const turnMs = 280
const pullMs = 240
const zoomMs = 260
/** After a fling, a zoomed image glides by the speed of the finger multiplied by this time. */
const panGlideMs = 180
const revealedOffset = 50

/**
 * Handles the gestures of the page: swiping between items, zooming, and pulling up the information. Moves the elements
 * by setting their transforms directly. React components are only updated for lasting changes, for example when the
 * information has opened.
 */
export class MediaGestures implements GestureHandlers {
  /** Emits when the user taps once. A double tap zooms instead. */
  readonly taps = new Subject<void>()
  readonly #parts: Partial<Record<Part, HTMLElement>> = {}
  readonly #isZoomed = new BehaviorSubject(false)
  readonly #isRevealed = new BehaviorSubject(false)

  readonly #turn = new ElementTransformAnimator({ x: 0 }, ({ x }) => this.#transforms('track', `translateX(${x}px)`))
  readonly #zoom = new ElementTransformAnimator<{ x: number; y: number; scale: number }>(
    { ...defaultImageZoom },
    ({ x, y, scale }) => this.#transforms('picture', `translate(${x}px, ${y}px) scale(${scale})`),
  )
  readonly #pull = new ElementTransformAnimator({ offset: 0 }, ({ offset }) => {
    const shown = Math.min(offset, this.#openOffset)
    const raised = this.#openOffset === 0 ? 0 : (shown / this.#openOffset) * this.#liftHeight
    return [
      ...this.#transforms('lift', `translateY(${-raised}px)`),
      ...this.#transforms('sheet', `translateY(${-shown}px)`),
      ...this.#transforms('text', `translateY(${shown - offset}px)`),
    ]
  })

  #size: SizeInPixels = { width: 1, height: 1 }
  #bar = 0
  #bottomBar = 0
  /**
   * The height of the space that is reserved below the current image, for example for the thumbnails of a panorama.
   * When the information panel opens, this space moves up together with the image.
   */
  #foot = 0
  #hasInformation = false
  #ratio = defaultImageAspectRatio
  #gesture: Gesture = 'nothing'
  /** The positions at the start of the current drag or pinch. */
  #gestureStart = {
    x: 0,
    offset: 0,
    end: 0,
    zoom: defaultImageZoom as ImageZoomAndPosition,
    pinch: { x: 0, y: 0, spread: 1 },
  }

  constructor(private readonly pages: Pages) {}

  get isZoomed(): ObservableValue<boolean> {
    return this.#isZoomed
  }
  /** Whether the panel with information about the photo or video is open or opening. */
  get isInformationOpen(): ObservableValue<boolean> {
    return this.#isRevealed
  }

  readonly refs = {
    track: (element: HTMLElement | null) => this.#attach('track', element),
    lift: (element: HTMLElement | null) => this.#attach('lift', element),
    sheet: (element: HTMLElement | null) => this.#attach('sheet', element),
    text: (element: HTMLElement | null) => this.#attach('text', element),
    picture: (element: HTMLElement | null) => this.#attach('picture', element),
  }

  watch(surface: HTMLElement): () => void {
    return watchGestures(surface, this)
  }

  /** Adapts the layout to the size of the view. `bar` is the height of the bar at its top. */
  layOut(size: SizeInPixels, bar: number, hasInformation: boolean): void {
    const before = this.#frame
    this.#size = size
    this.#bar = bar
    this.#hasInformation = hasInformation
    const { sheet } = this.#parts
    if (sheet) sheet.style.height = `${this.#openOffset}px`
    this.#turn.moveTo({ x: 0 })
    this.#pullTo(this.#isRevealed.value ? this.#openOffset : 0, 0)
    this.#zoomTo(getZoomAfterResize(this.#zoom.at, before, this.#frame), 0)
  }

  /** Sets the aspect ratio of the current image as soon as it is known. */
  setRatio(ratio: number): void {
    if (ratio === this.#ratio) return
    const before = this.#frame
    this.#ratio = ratio
    if (this.#isZoomed.value) this.#zoomTo(getZoomAfterResize(this.#zoom.at, before, this.#frame), 0)
  }

  /**
   * Sets the height of the bar that covers the bottom of the view. A zoomed image can be moved up until its lower edge
   * is above the bar.
   */
  setBottomBar(height: number): void {
    this.#bottomBar = height
  }

  /** Reserves space below the current image until the returned function is called. */
  reserveFooter(height: number): () => void {
    const set = (foot: number) => {
      this.#foot = foot
      const { sheet } = this.#parts
      if (sheet) sheet.style.height = `${this.#openOffset}px`
      if (this.#isRevealed.value) this.#pullTo(this.#openOffset, pullMs)
    }
    set(height)
    return () => set(0)
  }

  openInformation = (): void => this.#pullTo(this.#openOffset, pullMs)
  closeInformation = (): void => this.#pullTo(0, pullMs)

  /** Scrolls back to the end of the information panel if its text has become shorter. */
  fitInformation(): void {
    const { offset } = this.#pull.at
    if (offset > this.#openOffset && offset > this.#endOffset) this.#pullTo(this.#endOffset, pullMs)
  }

  /** Turns to the next or previous page, as after a swipe. */
  turn(by: -1 | 1, from = this.#turn.at.x): void {
    if (this.pages.canStep(by)) {
      this.pages.step(by)
      this.#turn.moveTo({ x: from + by * this.#size.width })
    }
    this.#turn.glideTo({ x: 0 }, turnMs)
  }

  onDown(): void {
    this.#gesture = 'nothing'
    this.#turn.stop()
    this.#pull.stop()
  }

  onDragStart(direction: 'sideways' | 'upright'): void {
    const { pinch } = this.#gestureStart
    this.#gestureStart = {
      x: this.#turn.at.x,
      offset: this.#pull.at.offset,
      end: this.#endOffset,
      zoom: this.#zoom.at,
      pinch,
    }
    if (this.#isZoomed.value || this.#gesture === 'pinching') this.#holdPicture('panning')
    // If the page was still moving when the user touched the screen, a drag in any direction continues to move it.
    else if (direction === 'sideways' || this.#gestureStart.x !== 0) this.#gesture = 'paging'
    else if (this.#openOffset > 0) this.#gesture = 'pulling'
  }

  onDrag({ x, y }: TouchPoint): void {
    const start = this.#gestureStart
    if (this.#gesture === 'paging') this.#turn.moveTo({ x: this.#withResistance(start.x + x) })
    else if (this.#gesture === 'pulling') this.#pullBy(start.offset - y)
    else if (this.#gesture === 'panning') this.#panBy(start.zoom, x, y)
  }

  onPinchStart(pinch: PinchPosition): void {
    if (this.#pull.at.offset > 0) {
      this.#gesture = 'nothing'
      return
    }
    this.#holdPicture('pinching')
    this.#turn.glideTo({ x: 0 }, turnMs)
    this.#gestureStart = { ...this.#gestureStart, zoom: this.#zoom.at, pinch }
  }

  onPinch(pinch: PinchPosition): void {
    if (this.#gesture !== 'pinching') return
    const zoom = getZoomDuringPinch(this.#gestureStart.zoom, this.#gestureStart.pinch, pinch, this.pages.largestZoom())
    this.#zoom.moveTo(zoom)
    this.#setZoomed(zoom)
  }

  onRelease(speed: TouchPoint): void {
    const gesture = this.#gesture
    this.#gesture = 'nothing'
    if (gesture === 'panning' || gesture === 'pinching') {
      this.#releasePicture(speed)
      return
    }
    this.#releasePage(speed)
    this.#releaseInformation(gesture === 'pulling' ? -speed.y : undefined)
  }

  onTap(): void {
    this.taps.next()
  }

  onDoubleTap(at: TouchPoint): void {
    if (this.#pull.at.offset > 0) return
    this.#zoomTo(getZoomAfterDoubleTap(this.#zoom.at, at, this.pages.largestZoom(), this.#frame), zoomMs)
  }

  get #openOffset(): number {
    return this.#hasInformation ? getOpenInformationPanelHeight(this.#size, this.#bar, this.#foot) : 0
  }

  /** How far the image moves up when the information panel opens. The image ends directly below the app bar. */
  get #liftHeight(): number {
    const { width, height } = this.#size
    return height / 2 - this.#bar - Math.min(height - this.#bar, width / defaultImageAspectRatio) / 2
  }

  /** How far the information panel has to be pulled up until the end of its text is visible. */
  get #endOffset(): number {
    return Math.max(this.#openOffset, this.#parts.text?.offsetHeight ?? 0)
  }

  get #frame(): ImageFrameLayout {
    return {
      visible: this.#size,
      image: getImageSizeToFitFrame(this.#ratio, this.#size),
      top: this.#bar,
      bottom: this.#bottomBar,
    }
  }

  #attach(part: Part, element: HTMLElement | null): void {
    if (!element) {
      // When the user leaves a page, reset the zoom of its image.
      if (part === 'picture') this.#parts.picture?.style.removeProperty('transform')
      delete this.#parts[part]
      return
    }
    this.#parts[part] = element
    if (part === 'track') this.#turn.moveTo(this.#turn.at)
    else if (part === 'picture') this.#zoomTo(defaultImageZoom, 0)
    else {
      if (part === 'sheet') element.style.height = `${this.#openOffset}px`
      this.#pull.moveTo(this.#pull.at)
    }
  }

  #transforms(part: Part, transform: string): ElementTransform[] {
    const element = this.#parts[part]
    return element ? [{ element, transform }] : []
  }

  /** Adds resistance when the user drags beyond the first or the last page. */
  #withResistance(x: number): number {
    return x === 0 || this.pages.canStep(x > 0 ? -1 : 1) ? x : getOverscrollOffset(x, this.#size.width)
  }

  #pullBy(offset: number): void {
    const inside = Math.min(Math.max(offset, 0), this.#gestureStart.end)
    this.#pull.moveTo({ offset: offset < 0 ? 0 : inside + getOverscrollOffset(offset - inside, this.#size.height) })
    this.#setRevealed(inside)
  }

  #pullTo(offset: number, durationMs: number): void {
    if (durationMs > 0) this.#pull.glideTo({ offset }, durationMs)
    else this.#pull.moveTo({ offset })
    this.#setRevealed(offset)
  }

  #panBy(start: ImageZoomAndPosition, x: number, y: number): void {
    const wanted = { x: start.x + x, y: start.y + y, scale: start.scale }
    const inside = keepZoomedImageInFrame(wanted, this.#frame)
    const { width, height } = this.#size
    this.#zoom.moveTo({
      x: inside.x + getOverscrollOffset(wanted.x - inside.x, width),
      y: inside.y + getOverscrollOffset(wanted.y - inside.y, height),
      scale: wanted.scale,
    })
  }

  #releasePage(speed: TouchPoint): void {
    const { x } = this.#turn.at
    if (x === 0) return
    const by = getPageChangeAfterDrag({
      at: x,
      dragged: x - this.#gestureStart.x,
      speed: speed.x,
      width: this.#size.width,
    })
    if (by === 0) this.#turn.glideTo({ x: 0 }, turnMs)
    else this.turn(by, x)
  }

  /**
   * Opens or closes the information panel when the finger is lifted. `speed` is undefined if the finger didn't drag
   * the panel. Then the panel only moves if it's partly open.
   */
  #releaseInformation(speed: number | undefined): void {
    const { offset: to } = this.#pull.at
    if (speed === undefined && (to === 0 || to >= this.#openOffset)) return
    const { offset: from, end } = this.#gestureStart
    this.#pullTo(
      getInformationPanelOffsetAfterDrag({ from, to, speed: speed ?? 0, open: this.#openOffset, end, bar: this.#bar }),
      pullMs,
    )
  }

  /**
   * Gives the image its own compositor layer while fingers move it, so that it moves smoothly. The layer is removed
   * afterwards, because it would make the zoomed image blurry.
   */
  #holdPicture(gesture: 'panning' | 'pinching'): void {
    this.#gesture = gesture
    this.#parts.picture?.style.setProperty('will-change', 'transform')
  }

  #releasePicture(speed: TouchPoint): void {
    this.#parts.picture?.style.removeProperty('will-change')
    const { x, y, scale } = this.#zoom.at
    const thrown = { x: x + speed.x * panGlideMs, y: y + speed.y * panGlideMs, scale }
    const { pinch } = this.#gestureStart
    this.#zoomTo(getZoomAfterPinchEnd(thrown, pinch, this.pages.largestZoom(), this.#frame), zoomMs)
  }

  #zoomTo(zoom: ImageZoomAndPosition, durationMs: number): void {
    if (durationMs > 0) this.#zoom.glideTo({ ...zoom }, durationMs)
    else this.#zoom.moveTo({ ...zoom })
    this.#setZoomed(zoom)
  }

  #setZoomed(zoom: ImageZoomAndPosition): void {
    if (isZoomed(zoom) !== this.#isZoomed.value) this.#isZoomed.next(isZoomed(zoom))
  }

  #setRevealed(offset: number): void {
    const isRevealed = offset > revealedOffset
    if (isRevealed !== this.#isRevealed.value) this.#isRevealed.next(isRevealed)
  }
}
