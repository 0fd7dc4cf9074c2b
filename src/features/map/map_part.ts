import type { ComponentType } from 'react'
import type { MapController } from '../../map_sdk/map_controller'
import type { LocationCoordinates } from '../../models/location_coordinates'

/**
 * A button or other content that a subfolder, such as the weather, adds to the map page. Listed in `mapParts` in the
 * subfolder's `map_parts.tsx`, where the page finds it.
 */
export interface MapPart {
  /**
   * - `button`: an `IconButton` in the column of buttons
   * - `over`: anywhere over the map, or only drawn on it
   * - `foot`: at the bottom of the map, hidden while a card or mode is open
   * - `always`: never hidden by the page, not even in compass mode
   */
  readonly place: 'button' | 'over' | 'foot' | 'always'
  readonly key: string
  readonly Content: ComponentType<{ readonly map: MapController }>
  /** Whether a `button` is also shown in compass mode, while the map rotates with the phone. */
  readonly staysInCompassMode?: boolean
}

/**
 * An activity on the map besides viewing devices, such as the wind view. Only one is active at a time:
 * `bloc.setMode(windMode)`. It covers the bottom of the map, as high as a device card.
 */
export interface MapMode {
  readonly Content: ComponentType<{ readonly map: MapController; readonly onClose: () => void }>
  /**
   * Handles all taps, including those on devices. If undefined, a tap on a device opens its card, and any other tap ends the
   * mode.
   */
  readonly onTap?: (map: MapController, point: LocationCoordinates) => void
  /** Hides the page's own controls. The mode also sets the map's padding itself. */
  readonly hidesControls?: boolean
  /** Whether the mode stays active behind a device card. Otherwise, opening a card ends it. */
  readonly staysBehindCards?: boolean
  /** Whether the map's center is marked, because the user places something there. */
  readonly hasCenterTarget?: boolean
}
