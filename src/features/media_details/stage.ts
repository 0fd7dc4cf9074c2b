import { BehaviorSubject, Subject } from 'rxjs'
import type { Value } from '../../kernel/state'
import { type Touched, watchFingers } from '../../widgets/touch/fingers'
import {
  afterDoubleTap,
  afterPinch,
  atRest,
  type Frame,
  fitInto,
  inNewFrame,
  isZoomed,
  keepInside,
  type Pinch,
  type Point,
  type Size,
  settle,
  type Zoom,
} from '../../widgets/touch/zoom'
import { type Drawn, Motion } from './motion'
import { offsetAfterPull, openOffset, pageAfterDrag, rubber, usualRatio } from './stage_rules'

/** What the stage needs to know of the list, and tells it. */
interface Pages {
  readonly canStep: (by: -1 | 1) => boolean
  /** Draws the pages around the new one before it returns. */
  readonly step: (by: -1 | 1) => void
  readonly largestZoom: () => number
}

/**
 * `track` holds the pages side by side, `lift` raises them when the information comes up, `sheet` is the information
 * and `text` what scrolls in it; `picture` is the page that can be enlarged.
 */
type Part = 'track' | 'lift' | 'sheet' | 'text' | 'picture'
type Doing = 'nothing' | 'paging' | 'pulling' | 'panning' | 'pinching'

const turnMs = 280
const pullMs = 240
const zoomMs = 260
/** A thrown picture glides on for about this long. */
const panGlide = 180
const revealedFrom = 50

/**
 * Pages that are swiped, pictures that are pinched, information that is pulled up: everything that fingers move. It
 * writes transforms straight to the elements; React hears only of what has changed for good.
 */
export class Stage implements Touched {
  /** Single ones; two make the picture larger. */
  readonly taps = new Subject<void>()
  readonly #parts: Partial<Record<Part, HTMLElement>> = {}
  readonly #isZoomed = new BehaviorSubject(false)
  readonly #isRevealed = new BehaviorSubject(false)

  readonly #turn = new Motion({ x: 0 }, ({ x }) => this.#drawn('track', `translateX(${x}px)`))
  readonly #zoom = new Motion<{ x: number; y: number; scale: number }>({ ...atRest }, ({ x, y, scale }) =>
    this.#drawn('picture', `translate(${x}px, ${y}px) scale(${scale})`),
  )
  readonly #pull = new Motion({ offset: 0 }, ({ offset }) => {
    const shown = Math.min(offset, this.#open)
    const raised = this.#open === 0 ? 0 : (shown / this.#open) * this.#lift
    return [
      ...this.#drawn('lift', `translateY(${-raised}px)`),
      ...this.#drawn('sheet', `translateY(${-shown}px)`),
      ...this.#drawn('text', `translateY(${shown - offset}px)`),
    ]
  })

  #size: Size = { width: 1, height: 1 }
  #bar = 0
  #bottomBar = 0
  /** The height of what lies under the present picture and goes up with it. */
  #foot = 0
  #hasInformation = false
  #ratio = usualRatio
  #doing: Doing = 'nothing'
  /** Where things were when the present drag or pinch began. */
  #begun = { x: 0, offset: 0, end: 0, zoom: atRest as Zoom, pinch: { x: 0, y: 0, spread: 1 } }

  constructor(private readonly pages: Pages) {}

  get isZoomed(): Value<boolean> {
    return this.#isZoomed
  }
  /** The information lies open, or is about to. */
  get isRevealed(): Value<boolean> {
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
    return watchFingers(surface, this)
  }

  /** The phone was turned, or a bar came or went. */
  layOut(size: Size, bar: number, hasInformation: boolean): void {
    const before = this.#frame
    this.#size = size
    this.#bar = bar
    this.#hasInformation = hasInformation
    const { sheet } = this.#parts
    if (sheet) sheet.style.height = `${this.#open}px`
    this.#turn.moveTo({ x: 0 })
    this.#pullTo(this.#isRevealed.value ? this.#open : 0, 0)
    this.#zoomTo(inNewFrame(this.#zoom.at, before, this.#frame), 0)
  }

  /** The proportions of the picture on the present page, as soon as they are known. */
  setRatio(ratio: number): void {
    if (ratio === this.#ratio) return
    const before = this.#frame
    this.#ratio = ratio
    if (this.#isZoomed.value) this.#zoomTo(inNewFrame(this.#zoom.at, before, this.#frame), 0)
  }

  /** What covers the foot of the view. An enlarged picture can be moved out from under it. */
  setBottomBar(height: number): void {
    this.#bottomBar = height
  }

  /** Until the function that it gives is called. */
  keepFoot(height: number): () => void {
    const set = (foot: number) => {
      this.#foot = foot
      const { sheet } = this.#parts
      if (sheet) sheet.style.height = `${this.#open}px`
      if (this.#isRevealed.value) this.#pullTo(this.#open, pullMs)
    }
    set(height)
    return () => set(0)
  }

  openInformation = (): void => this.#pullTo(this.#open, pullMs)
  closeInformation = (): void => this.#pullTo(0, pullMs)

  /** The text has changed, and may be shorter now than it was scrolled. */
  fitInformation(): void {
    const { offset } = this.#pull.at
    if (offset > this.#open && offset > this.#end) this.#pullTo(this.#end, pullMs)
  }

  /** As after a swipe. */
  turn(by: -1 | 1, from = this.#turn.at.x): void {
    if (this.pages.canStep(by)) {
      this.pages.step(by)
      this.#turn.moveTo({ x: from + by * this.#size.width })
    }
    this.#turn.glideTo({ x: 0 }, turnMs)
  }

  onDown(): void {
    this.#doing = 'nothing'
    this.#turn.catch()
    this.#pull.catch()
  }

  onDragStart(direction: 'sideways' | 'upright'): void {
    const { pinch } = this.#begun
    this.#begun = { x: this.#turn.at.x, offset: this.#pull.at.offset, end: this.#end, zoom: this.#zoom.at, pinch }
    if (this.#isZoomed.value || this.#doing === 'pinching') this.#takePicture('panning')
    // A page that was caught on its way goes on with the finger.
    else if (direction === 'sideways' || this.#begun.x !== 0) this.#doing = 'paging'
    else if (this.#open > 0) this.#doing = 'pulling'
  }

  onDrag({ x, y }: Point): void {
    const begun = this.#begun
    if (this.#doing === 'paging') this.#turn.moveTo({ x: this.#held(begun.x + x) })
    else if (this.#doing === 'pulling') this.#pullBy(begun.offset - y)
    else if (this.#doing === 'panning') this.#panBy(begun.zoom, x, y)
  }

  onPinchStart(pinch: Pinch): void {
    if (this.#pull.at.offset > 0) {
      this.#doing = 'nothing'
      return
    }
    this.#takePicture('pinching')
    this.#turn.glideTo({ x: 0 }, turnMs)
    this.#begun = { ...this.#begun, zoom: this.#zoom.at, pinch }
  }

  onPinch(pinch: Pinch): void {
    if (this.#doing !== 'pinching') return
    const zoom = afterPinch(this.#begun.zoom, this.#begun.pinch, pinch, this.pages.largestZoom())
    this.#zoom.moveTo(zoom)
    this.#setZoomed(zoom)
  }

  onRelease(speed: Point): void {
    const doing = this.#doing
    this.#doing = 'nothing'
    if (doing === 'panning' || doing === 'pinching') {
      this.#letGoOfPicture(speed)
      return
    }
    this.#letGoOfPage(speed)
    this.#letGoOfInformation(doing === 'pulling' ? -speed.y : undefined)
  }

  onTap(): void {
    this.taps.next()
  }

  onDoubleTap(at: Point): void {
    if (this.#pull.at.offset > 0) return
    this.#zoomTo(afterDoubleTap(this.#zoom.at, at, this.pages.largestZoom(), this.#frame), zoomMs)
  }

  get #open(): number {
    return this.#hasInformation ? openOffset(this.#size, this.#bar, this.#foot) : 0
  }

  /** How far the picture goes up to lie just under the bar. */
  get #lift(): number {
    const { width, height } = this.#size
    return height / 2 - this.#bar - Math.min(height - this.#bar, width / usualRatio) / 2
  }

  /** Where the end of a long text can be read. */
  get #end(): number {
    return Math.max(this.#open, this.#parts.text?.offsetHeight ?? 0)
  }

  get #frame(): Frame {
    return { visible: this.#size, picture: fitInto(this.#ratio, this.#size), top: this.#bar, bottom: this.#bottomBar }
  }

  #attach(part: Part, element: HTMLElement | null): void {
    if (!element) {
      // A page that the user has left is a whole picture again.
      if (part === 'picture') this.#parts.picture?.style.removeProperty('transform')
      delete this.#parts[part]
      return
    }
    this.#parts[part] = element
    if (part === 'track') this.#turn.moveTo(this.#turn.at)
    else if (part === 'picture') this.#zoomTo(atRest, 0)
    else {
      if (part === 'sheet') element.style.height = `${this.#open}px`
      this.#pull.moveTo(this.#pull.at)
    }
  }

  #drawn(part: Part, transform: string): Drawn[] {
    const element = this.#parts[part]
    return element ? [{ element, transform }] : []
  }

  /** Past the first and the last page there is only so much to pull. */
  #held(x: number): number {
    return x === 0 || this.pages.canStep(x > 0 ? -1 : 1) ? x : rubber(x, this.#size.width)
  }

  #pullBy(offset: number): void {
    const inside = Math.min(Math.max(offset, 0), this.#begun.end)
    this.#pull.moveTo({ offset: offset < 0 ? 0 : inside + rubber(offset - inside, this.#size.height) })
    this.#setRevealed(inside)
  }

  #pullTo(offset: number, durationMs: number): void {
    if (durationMs > 0) this.#pull.glideTo({ offset }, durationMs)
    else this.#pull.moveTo({ offset })
    this.#setRevealed(offset)
  }

  #panBy(begun: Zoom, x: number, y: number): void {
    const wanted = { x: begun.x + x, y: begun.y + y, scale: begun.scale }
    const inside = keepInside(wanted, this.#frame)
    const { width, height } = this.#size
    this.#zoom.moveTo({
      x: inside.x + rubber(wanted.x - inside.x, width),
      y: inside.y + rubber(wanted.y - inside.y, height),
      scale: wanted.scale,
    })
  }

  #letGoOfPage(speed: Point): void {
    const { x } = this.#turn.at
    if (x === 0) return
    const by = pageAfterDrag({ at: x, dragged: x - this.#begun.x, speed: speed.x, width: this.#size.width })
    if (by === 0) this.#turn.glideTo({ x: 0 }, turnMs)
    else this.turn(by, x)
  }

  /** Without a speed nobody pulled it; it may have been caught on its way. */
  #letGoOfInformation(speed: number | undefined): void {
    const { offset: to } = this.#pull.at
    if (speed === undefined && (to === 0 || to >= this.#open)) return
    const { offset: from, end } = this.#begun
    this.#pullTo(offsetAfterPull({ from, to, speed: speed ?? 0, open: this.#open, end, bar: this.#bar }), pullMs)
  }

  /** While fingers move it, the picture is a layer of its own; at rest that would keep it from being drawn sharply. */
  #takePicture(doing: 'panning' | 'pinching'): void {
    this.#doing = doing
    this.#parts.picture?.style.setProperty('will-change', 'transform')
  }

  #letGoOfPicture(speed: Point): void {
    this.#parts.picture?.style.removeProperty('will-change')
    const { x, y, scale } = this.#zoom.at
    const thrown = { x: x + speed.x * panGlide, y: y + speed.y * panGlide, scale }
    const { pinch } = this.#begun
    this.#zoomTo(settle(thrown, pinch, this.pages.largestZoom(), this.#frame), zoomMs)
  }

  #zoomTo(zoom: Zoom, durationMs: number): void {
    if (durationMs > 0) this.#zoom.glideTo({ ...zoom }, durationMs)
    else this.#zoom.moveTo({ ...zoom })
    this.#setZoomed(zoom)
  }

  #setZoomed(zoom: Zoom): void {
    if (isZoomed(zoom) !== this.#isZoomed.value) this.#isZoomed.next(isZoomed(zoom))
  }

  #setRevealed(offset: number): void {
    const isRevealed = offset > revealedFrom
    if (isRevealed !== this.#isRevealed.value) this.#isRevealed.next(isRevealed)
  }
}
