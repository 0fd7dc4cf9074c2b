import type { Map as MapLibre, MapMouseEvent, MapTouchEvent } from 'maplibre-gl'
import { tick } from '../../platform/haptics'

interface Place {
  readonly x: number
  readonly y: number
}

const holdMs = 250
/** A finger that goes further before wants to move the map. */
const stillPx = 8

/**
 * Lets a pointer move something on the map instead of the map. `grab` tells whether something lies there, and gets the
 * way of the pointer if so. A mouse takes it at once, a finger after a short rest; a second finger lets go of it.
 */
export function onGrab(map: MapLibre, grab: (at: Place) => ((to: Place) => void) | undefined): () => void {
  let letGo = () => {}

  const press = (event: MapMouseEvent) => {
    const follow = event.originalEvent.button === 0 ? grab(event.point) : undefined
    if (!follow) return
    event.preventDefault()
    const move = ({ point }: MapMouseEvent) => follow(point)
    map.on('mousemove', move)
    // Also outside the map.
    window.addEventListener('mouseup', () => map.off('mousemove', move), { once: true })
  }

  const touch = ({ points, point: start, originalEvent: { timeStamp: downMs } }: MapTouchEvent) => {
    letGo()
    const follow = points.length === 1 ? grab(start) : undefined
    if (!follow) return
    const couldPan = map.dragPan.isEnabled()
    let isHeld = false
    const telling = setTimeout(tick, holdMs)
    const move = ({ point, originalEvent: { timeStamp } }: MapTouchEvent) => {
      // By the finger's own time: a busy phone hears late of what it did.
      if (!isHeld && timeStamp - downMs >= holdMs) {
        isHeld = true
        map.dragPan.disable()
      }
      if (isHeld) follow(point)
      else if (Math.hypot(point.x - start.x, point.y - start.y) > stillPx) letGo()
    }
    map.on('touchmove', move)
    letGo = () => {
      letGo = () => {}
      clearTimeout(telling)
      map.off('touchmove', move)
      if (isHeld && couldPan) map.dragPan.enable()
    }
  }
  const lift = () => letGo()

  map.on('mousedown', press)
  map.on('touchstart', touch)
  map.on('touchend', lift)
  map.on('touchcancel', lift)
  return () => {
    letGo()
    map.off('mousedown', press)
    map.off('touchstart', touch)
    map.off('touchend', lift)
    map.off('touchcancel', lift)
  }
}
