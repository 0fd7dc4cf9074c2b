import type { Pinch, Point } from './zoom'

/** What fingers do on a surface. Points are counted from its upper left corner, speeds in pixels per millisecond. */
export interface Touched {
  /** The first finger is there: what moves should stop. */
  onDown(): void
  onDragStart(direction: 'sideways' | 'upright'): void
  /** How far the finger has come since the drag began. */
  onDrag(by: Point): void
  onPinchStart(pinch: Pinch): void
  onPinch(pinch: Pinch): void
  /** The last finger has left. */
  onRelease(speed: Point): void
  onTap(): void
  onDoubleTap(at: Point): void
}

interface Sample extends Point {
  readonly time: number
}

const still: Point = { x: 0, y: 0 }
/** A finger that only taps trembles this far. */
const trembling = 8
const doubleTapMs = 300
const doubleTapReach = 40
/** The speed of a finger is that of its last moments: who stops before letting go doesn't throw. */
const speedWindowMs = 100

/**
 * Tells drags, pinches and taps apart. Controls on the surface keep their own touches; one with `data-pulls` only its
 * taps, for it stands where a drag may begin.
 */
export function watchFingers(surface: HTMLElement, touched: Touched): () => void {
  const fingers = new Map<number, Point>()
  let corner = still
  let drag: { readonly from: Point; isMoving: boolean } | undefined
  let samples: Sample[] = []
  let isTap = false
  let isOnControl = false
  let lastTap: Sample | undefined

  const pointOf = (event: PointerEvent): Point => ({ x: event.clientX - corner.x, y: event.clientY - corner.y })

  const onDown = (event: PointerEvent) => {
    const control = event.target instanceof Element && event.target.closest('button, a, input, [role="slider"]')
    if ((control && !control.matches('[data-pulls]')) || event.button !== 0 || fingers.size === 2) return
    isOnControl = Boolean(control)
    // Taken away from a control, the finger would no longer tap it.
    if (!isOnControl) surface.setPointerCapture(event.pointerId)
    if (fingers.size === 0) {
      const { left, top } = surface.getBoundingClientRect()
      corner = { x: left, y: top }
      touched.onDown()
    }
    const at = pointOf(event)
    fingers.set(event.pointerId, at)
    isTap = fingers.size === 1
    samples = [{ ...at, time: event.timeStamp }]
    drag = isTap ? { from: at, isMoving: false } : undefined
    const pinch = pinchOf(fingers)
    if (pinch) touched.onPinchStart(pinch)
  }

  const onMove = (event: PointerEvent) => {
    if (!fingers.has(event.pointerId)) return
    const at = pointOf(event)
    fingers.set(event.pointerId, at)
    const pinch = pinchOf(fingers)
    if (pinch) return touched.onPinch(pinch)
    samples = [
      ...samples.filter(({ time }) => event.timeStamp - time < speedWindowMs),
      { ...at, time: event.timeStamp },
    ]
    if (!drag) return
    const by = { x: at.x - drag.from.x, y: at.y - drag.from.y }
    if (drag.isMoving) return touched.onDrag(by)
    if (Math.hypot(by.x, by.y) < trembling) return
    isTap = false
    surface.setPointerCapture(event.pointerId)
    // It begins here, so that nothing jumps by the way that it took to be sure.
    drag = { from: at, isMoving: true }
    touched.onDragStart(Math.abs(by.x) > Math.abs(by.y) ? 'sideways' : 'upright')
  }

  const onUp = (event: PointerEvent) => {
    if (!fingers.delete(event.pointerId)) return
    const [left] = fingers.values()
    if (left) {
      // The finger that stays after a pinch moves on what it holds.
      drag = { from: left, isMoving: true }
      samples = []
      return touched.onDragStart('sideways')
    }
    const isTrueTap = isTap && event.type === 'pointerup'
    touched.onRelease(isTap ? still : speedOf(samples, event.timeStamp))
    if (!isTrueTap || isOnControl) return
    const tap = { ...pointOf(event), time: event.timeStamp }
    const isSecond =
      lastTap !== undefined &&
      tap.time - lastTap.time < doubleTapMs &&
      Math.hypot(tap.x - lastTap.x, tap.y - lastTap.y) < doubleTapReach
    lastTap = isSecond ? undefined : tap
    if (isSecond) touched.onDoubleTap(tap)
    else touched.onTap()
  }

  return listenToFingers(surface, { onDown, onMove, onUp }, () => fingers.size > 0)
}

interface Listeners {
  readonly onDown: (event: PointerEvent) => void
  readonly onMove: (event: PointerEvent) => void
  /** Also when the browser takes the finger away. */
  readonly onUp: (event: PointerEvent) => void
}

/** Gives a way to stop listening. */
export function listenToFingers(
  surface: HTMLElement,
  { onDown, onMove, onUp }: Listeners,
  isOurs: () => boolean = () => true,
): () => void {
  // Left alone, the browser believes that a quick swipe goes on scrolling, and takes the next tap for the end of that:
  // the first button after a swipe would do nothing.
  const keepBrowserOut = (event: TouchEvent) => {
    if (isOurs()) event.preventDefault()
  }
  surface.addEventListener('touchmove', keepBrowserOut, { passive: false })
  const listeners = { pointerdown: onDown, pointermove: onMove, pointerup: onUp, pointercancel: onUp } as const
  for (const [type, listener] of Object.entries(listeners)) {
    surface.addEventListener(type as keyof typeof listeners, listener)
  }
  return () => {
    surface.removeEventListener('touchmove', keepBrowserOut)
    for (const [type, listener] of Object.entries(listeners)) {
      surface.removeEventListener(type as keyof typeof listeners, listener)
    }
  }
}

function pinchOf(fingers: ReadonlyMap<number, Point>): Pinch | undefined {
  const [one, other] = fingers.values()
  if (!one || !other) return undefined
  // Two fingers on one spot would make the picture endless.
  const spread = Math.max(1, Math.hypot(one.x - other.x, one.y - other.y))
  return { x: (one.x + other.x) / 2, y: (one.y + other.y) / 2, spread }
}

function speedOf(samples: readonly Sample[], now: number): Point {
  const [first, last] = [samples[0], samples.at(-1)]
  if (!first || !last || last.time === first.time || now - last.time > speedWindowMs) return still
  const ms = last.time - first.time
  return { x: (last.x - first.x) / ms, y: (last.y - first.y) / ms }
}
