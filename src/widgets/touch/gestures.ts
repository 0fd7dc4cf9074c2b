import type { PinchPosition, TouchPoint } from './zoom'

/**
 * Callbacks for gestures on a surface. Points are relative to its upper left corner, speeds are in pixels per
 * millisecond.
 */
export interface GestureHandlers {
  /** Called when the first finger touches the surface. Running animations should stop. */
  onDown(): void
  onDragStart(direction: 'sideways' | 'upright'): void
  /** `by` is the distance since the drag began. */
  onDrag(by: TouchPoint): void
  onPinchStart(pinch: PinchPosition): void
  onPinch(pinch: PinchPosition): void
  /** Called when the last finger is lifted. */
  onRelease(speed: TouchPoint): void
  onTap(): void
  onDoubleTap(at: TouchPoint): void
}

interface Sample extends TouchPoint {
  readonly time: number
}

const still: TouchPoint = { x: 0, y: 0 }
/** A finger that moves less than this is tapping, not dragging. */
const tapTolerance = 8
export const doubleTapMs = 300
export const doubleTapReach = 40
/** Only the last moments of a drag determine its speed. If the finger stops before it is lifted, the speed is 0. */
const speedWindowMs = 100

/**
 * Detects drags, pinches and taps on a surface. Ignores touches on controls. If a control has `data-pulls`, only taps
 * on it are ignored, and a drag can start there. Returns a function that stops listening.
 */
export function watchGestures(surface: HTMLElement, handlers: GestureHandlers): () => void {
  const fingers = new Map<number, TouchPoint>()
  let corner = still
  let drag: { readonly from: TouchPoint; isMoving: boolean } | undefined
  let samples: Sample[] = []
  let isTap = false
  let isOnControl = false
  let lastTap: Sample | undefined

  const pointOf = (event: PointerEvent): TouchPoint => ({ x: event.clientX - corner.x, y: event.clientY - corner.y })

  const onDown = (event: PointerEvent) => {
    const control = event.target instanceof Element && event.target.closest('button, a, input, [role="slider"]')
    if ((control && !control.matches('[data-pulls]')) || event.button !== 0 || fingers.size === 2) return
    isOnControl = Boolean(control)
    // Capturing the pointer would prevent the click on a control.
    if (!isOnControl) surface.setPointerCapture(event.pointerId)
    if (fingers.size === 0) {
      const { left, top } = surface.getBoundingClientRect()
      corner = { x: left, y: top }
      handlers.onDown()
    }
    const at = pointOf(event)
    fingers.set(event.pointerId, at)
    isTap = fingers.size === 1
    samples = [{ ...at, time: event.timeStamp }]
    drag = isTap ? { from: at, isMoving: false } : undefined
    const pinch = pinchOf(fingers)
    if (pinch) handlers.onPinchStart(pinch)
  }

  const onMove = (event: PointerEvent) => {
    if (!fingers.has(event.pointerId)) return
    const at = pointOf(event)
    fingers.set(event.pointerId, at)
    const pinch = pinchOf(fingers)
    if (pinch) return handlers.onPinch(pinch)
    samples = [
      ...samples.filter(({ time }) => event.timeStamp - time < speedWindowMs),
      { ...at, time: event.timeStamp },
    ]
    if (!drag) return
    const by = { x: at.x - drag.from.x, y: at.y - drag.from.y }
    if (drag.isMoving) return handlers.onDrag(by)
    if (Math.hypot(by.x, by.y) < tapTolerance) return
    isTap = false
    surface.setPointerCapture(event.pointerId)
    // The drag begins at the current point, not where the finger went down, so that the content doesn't jump.
    drag = { from: at, isMoving: true }
    handlers.onDragStart(Math.abs(by.x) > Math.abs(by.y) ? 'sideways' : 'upright')
  }

  const onUp = (event: PointerEvent) => {
    if (!fingers.delete(event.pointerId)) return
    const [left] = fingers.values()
    if (left) {
      // After a pinch, the remaining finger can drag the content without being lifted first.
      drag = { from: left, isMoving: true }
      samples = []
      return handlers.onDragStart('sideways')
    }
    const isCompletedTap = isTap && event.type === 'pointerup'
    handlers.onRelease(isTap ? still : speedOf(samples, event.timeStamp))
    if (!isCompletedTap || isOnControl) return
    const tap = { ...pointOf(event), time: event.timeStamp }
    const isSecond =
      lastTap !== undefined &&
      tap.time - lastTap.time < doubleTapMs &&
      Math.hypot(tap.x - lastTap.x, tap.y - lastTap.y) < doubleTapReach
    lastTap = isSecond ? undefined : tap
    if (isSecond) handlers.onDoubleTap(tap)
    else handlers.onTap()
  }

  return listenToPointers(surface, { onDown, onMove, onUp }, () => fingers.size > 0)
}

interface Listeners {
  readonly onDown: (event: PointerEvent) => void
  readonly onMove: (event: PointerEvent) => void
  /** Also called when the browser cancels the touch. */
  readonly onUp: (event: PointerEvent) => void
}

/** Listens to pointer events. Returns a function that stops listening. */
export function listenToPointers(
  surface: HTMLElement,
  { onDown, onMove, onUp }: Listeners,
  isActive: () => boolean = () => true,
): () => void {
  // Without this, the browser would treat a quick swipe as scrolling that continues after the finger is lifted. The
  // next tap would only stop that scrolling: the first button tapped after a swipe would do nothing.
  const preventBrowserGestures = (event: TouchEvent) => {
    if (isActive()) event.preventDefault()
  }
  surface.addEventListener('touchmove', preventBrowserGestures, { passive: false })
  const listeners = { pointerdown: onDown, pointermove: onMove, pointerup: onUp, pointercancel: onUp } as const
  for (const [type, listener] of Object.entries(listeners)) {
    surface.addEventListener(type as keyof typeof listeners, listener)
  }
  return () => {
    surface.removeEventListener('touchmove', preventBrowserGestures)
    for (const [type, listener] of Object.entries(listeners)) {
      surface.removeEventListener(type as keyof typeof listeners, listener)
    }
  }
}

function pinchOf(fingers: ReadonlyMap<number, TouchPoint>): PinchPosition | undefined {
  const [one, other] = fingers.values()
  if (!one || !other) return undefined
  // Avoids infinite zoom if both fingers are at the same point.
  const spread = Math.max(1, Math.hypot(one.x - other.x, one.y - other.y))
  return { x: (one.x + other.x) / 2, y: (one.y + other.y) / 2, spread }
}

function speedOf(samples: readonly Sample[], now: number): TouchPoint {
  const [first, last] = [samples[0], samples.at(-1)]
  if (!first || !last || last.time === first.time || now - last.time > speedWindowMs) return still
  const ms = last.time - first.time
  return { x: (last.x - first.x) / ms, y: (last.y - first.y) / ms }
}
