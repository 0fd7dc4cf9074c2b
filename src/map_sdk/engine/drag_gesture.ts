import type { Map as MapLibre, MapMouseEvent, MapTouchEvent } from 'maplibre-gl'
import { vibrateBriefly } from '../../platform/haptics'

interface Point {
  readonly x: number
  readonly y: number
}

const longPressMs = 250
/** If the finger moves further than this during the long press, it moves the map instead of an object. */
const maxMovePx = 8

/**
 * Lets the user drag an object on the map, such as a corner of an area, instead of moving the map. With a mouse,
 * dragging starts at once; with a finger, after a long press. `startDrag` returns a function that is called with each
 * new position, or undefined if there is nothing to drag. A second finger ends the drag. Returns a function that
 * removes the listeners.
 */
export function addDragGesture(map: MapLibre, startDrag: (at: Point) => ((to: Point) => void) | undefined): () => void {
  let stopDrag = () => {}

  const onMouseDown = (event: MapMouseEvent) => {
    const drag = event.originalEvent.button === 0 ? startDrag(event.point) : undefined
    if (!drag) return
    event.preventDefault()
    const move = ({ point }: MapMouseEvent) => drag(point)
    map.on('mousemove', move)
    // Listens on the window, since the mouse button may be released outside the map.
    window.addEventListener('mouseup', () => map.off('mousemove', move), { once: true })
  }

  const onTouchStart = ({ points, point: start, originalEvent: { timeStamp: downMs } }: MapTouchEvent) => {
    stopDrag()
    const drag = points.length === 1 ? startDrag(start) : undefined
    if (!drag) return
    const couldPan = map.dragPan.isEnabled()
    let isHeld = false
    const hapticTimer = setTimeout(vibrateBriefly, longPressMs)
    const move = ({ point, originalEvent: { timeStamp } }: MapTouchEvent) => {
      // Compares the times of the touch events, since a busy phone delivers them late.
      if (!isHeld && timeStamp - downMs >= longPressMs) {
        isHeld = true
        map.dragPan.disable()
      }
      if (isHeld) drag(point)
      else if (Math.hypot(point.x - start.x, point.y - start.y) > maxMovePx) stopDrag()
    }
    map.on('touchmove', move)
    stopDrag = () => {
      stopDrag = () => {}
      clearTimeout(hapticTimer)
      map.off('touchmove', move)
      if (isHeld && couldPan) map.dragPan.enable()
    }
  }
  const onTouchEnd = () => stopDrag()

  map.on('mousedown', onMouseDown)
  map.on('touchstart', onTouchStart)
  map.on('touchend', onTouchEnd)
  map.on('touchcancel', onTouchEnd)
  return () => {
    stopDrag()
    map.off('mousedown', onMouseDown)
    map.off('touchstart', onTouchStart)
    map.off('touchend', onTouchEnd)
    map.off('touchcancel', onTouchEnd)
  }
}
