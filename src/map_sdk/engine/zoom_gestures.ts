import type { Map as MapLibre } from 'maplibre-gl'
import { type Observable, Subject } from 'rxjs'
import type { LocationCoordinates } from '../../models/location_coordinates'

/** The map's center before and after a gesture. */
interface CenterShift {
  readonly from: LocationCoordinates
  readonly to: LocationCoordinates
}

/**
 * Emits after each gesture with which the user has zoomed the map. The map zooms around the fingers or the mouse, so this
 * also shifts its center, although the user may not want to go to another place.
 */
export function watchZoomGestures(map: MapLibre, getCenter: () => LocationCoordinates): Observable<CenterShift> {
  const shifts = new Subject<CenterShift>()
  /** Undefined unless the user is moving the map. */
  let from: LocationCoordinates | undefined
  let hasZoomed = false
  map.on('movestart', ({ originalEvent }) => {
    // For a mouse wheel, there may be no event.
    from = originalEvent || map.scrollZoom.isActive() ? getCenter() : undefined
    hasZoomed = false
  })
  map.on('zoomstart', () => {
    hasZoomed = true
  })
  map.on('moveend', () => {
    if (from && hasZoomed) shifts.next({ from, to: getCenter() })
    from = undefined
  })
  return shifts
}
