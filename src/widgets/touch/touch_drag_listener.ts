interface Drag {
  /**
   * Whether a movement in this direction is meant for this gesture, not for scrolling or another gesture. Called once
   * per touch.
   */
  readonly isMeant: (x: number, y: number) => boolean
  readonly onMove: (x: number, y: number) => void
  /** `isDone` is false if a second finger or the system has interrupted the drag. */
  readonly onEnd: (isDone: boolean) => void
}

/** A finger that has moved less than this may still be tapping, so the drag hasn't started yet. */
export const dragTolerancePx = 8

/**
 * Reports how far a finger has dragged an element. Returns a function that stops listening. The listeners are passive,
 * so they don't delay scrolling.
 */
export function addTouchDragListener(element: EventTarget, { isMeant, onMove, onEnd }: Drag): () => void {
  let start: { readonly x: number; readonly y: number } | undefined
  let isDragging = false
  const begin = ({ touches }: TouchEvent) => {
    const touch = touches.length === 1 ? touches[0] : undefined
    start = touch && { x: touch.clientX, y: touch.clientY }
  }
  const onTouchMove = ({ touches }: TouchEvent) => {
    const touch = touches[0]
    if (!start || !touch) return
    const x = touch.clientX - start.x
    const y = touch.clientY - start.y
    if (!isDragging) {
      if (Math.max(Math.abs(x), Math.abs(y)) < dragTolerancePx) return
      isDragging = isMeant(x, y)
      if (!isDragging) start = undefined
    }
    if (isDragging) onMove(x, y)
  }
  const end = ({ type }: TouchEvent) => {
    const isDone = type === 'touchend' && start !== undefined
    const wasDragging = isDragging
    start = undefined
    isDragging = false
    if (wasDragging) onEnd(isDone)
  }
  const closing = new AbortController()
  const listeners = { touchstart: begin, touchmove: onTouchMove, touchend: end, touchcancel: end }
  for (const [type, listener] of Object.entries(listeners)) {
    element.addEventListener(type, listener as (event: Event) => void, { passive: true, signal: closing.signal })
  }
  return () => closing.abort()
}
