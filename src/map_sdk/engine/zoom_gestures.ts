import type { Map as MapLibre } from 'maplibre-gl'
import { type Observable, Subject } from 'rxjs'
import type { LocationCoordinates } from '../../models/location_coordinates'

interface CenterAndZoom {
  readonly center: LocationCoordinates
  readonly zoom: number
}

/** The map's center before and after a gesture. */
interface CenterShift {
  readonly from: LocationCoordinates
  readonly to: LocationCoordinates
}

/** Fingers that zoom also move the map a little. */
const unsteadyFingersPx = 40

/**
 * Emits after each gesture with which the user has only zoomed the map. The map zooms around the fingers or the mouse,
 * so this also shifts its center, although the user may not want to go to another place. With two fingers, the user can
 * also zoom and move the map at the same time: then it doesn't emit.
 */
export function watchZoomGestures(map: MapLibre, getView: () => CenterAndZoom): Observable<CenterShift> {
  const shifts = new Subject<CenterShift>()
  /** Undefined unless the user is moving the map. */
  let from: CenterAndZoom | undefined
  let hasZoomed = false
  map.on('movestart', ({ originalEvent }) => {
    // For a mouse wheel, there may be no event.
    from = originalEvent || map.scrollZoom.isActive() ? getView() : undefined
    hasZoomed = false
  })
  map.on('zoomstart', () => {
    hasZoomed = true
  })
  map.on('moveend', () => {
    const to = getView()
    if (from && hasZoomed && !hasMovedMap(map, from, to)) shifts.next({ from: from.center, to: to.center })
    from = undefined
  })
  return shifts
}

/**
 * Whether the map's center has shifted further than by zooming alone. If the user only zooms, a visible point stays
 * where it is. So the previous center shifts by at most half the map's size, multiplied by the change of its scale.
 */
function hasMovedMap(map: MapLibre, from: CenterAndZoom, to: CenterAndZoom): boolean {
  const screenPointOf = ({ center: { lon, lat } }: CenterAndZoom) => map.project([lon, lat])
  const shift = screenPointOf(from).sub(screenPointOf(to))
  const { clientWidth, clientHeight } = map.getContainer()
  const growth = Math.abs(2 ** (to.zoom - from.zoom) - 1)
  const isTooFar = (px: number, size: number) => Math.abs(px) > (growth * size) / 2 + unsteadyFingersPx
  return isTooFar(shift.x, clientWidth) || isTooFar(shift.y, clientHeight)
}
