import type { ComponentType } from 'react'
import type { MapController } from '../../map_sdk/map_controller'
import type { LocationCoordinates } from '../../models/location_coordinates'

/**
 * A button or other content that a subfolder, such as the weather, adds to the map page. Listed in
 * `mapPageButtonsAndOverlays` in the subfolder's `map_page_buttons_and_overlays.tsx`, where the page finds it.
 */
export interface MapPageButtonOrOverlay {
  /**
   * Where the page shows the content:
   * - `button`: in the column of buttons. The content has to be an `IconButton`.
   * - `over`: anywhere over the map. The content may also only draw on the map and render nothing.
   * - `foot`: at the bottom of the map. Hidden while a card or a mode is open.
   * - `always`: anywhere over the map. Never hidden by the page, not even in compass mode.
   */
  readonly place: 'button' | 'over' | 'foot' | 'always'
  readonly key: string
  readonly Content: ComponentType<{ readonly map: MapController }>
  /** Whether a `button` is also shown in compass mode, while the map rotates with the phone. */
  readonly staysInCompassMode?: boolean
}

/**
 * Something that the user does on the map besides viewing devices, such as viewing the wind. Only one mode is active at
 * a time. To start one, call `bloc.setMode(windMode)`. Its content covers the bottom of the map, up to the height of a
 * device card.
 */
export interface MapInteractionMode {
  readonly Content: ComponentType<{ readonly map: MapController; readonly onClose: () => void }>
  /**
   * Handles taps on the map and on devices. If undefined, a tap on a device opens its card, and a tap on the map ends
   * the mode.
   */
  readonly onTap?: (map: MapController, point: LocationCoordinates) => void
  /**
   * Whether the map page hides its own controls in this mode. If so, the mode has to set the map's padding itself.
   */
  readonly hidesControls?: boolean
  /**
   * Whether the user's activity on the map, such as viewing the wind, continues behind an open device card.
   * Otherwise, opening a device card ends the activity.
   */
  readonly staysBehindCards?: boolean
  /** Whether the map's center is marked, because the user places something there. */
  readonly hasCenterTarget?: boolean
}
