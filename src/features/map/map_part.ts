import type { ComponentType } from 'react'
import type { MapController } from '../../map_sdk/map_controller'
import type { LocationCoordinates } from '../../models/location_coordinates'

/**
 * What one room of the map adds to its page, such as the weather. It stands in `mapParts` in the room's `map_parts.tsx`,
 * where the page finds it.
 */
export interface MapPart {
  /**
   * A `button` is an `IconButton` in the column of all. What lies `over` the map has a place of its own there, or only
   * draws on it. What stands at the `foot` gives way to cards and modes. What is `always` there stays also while the map
   * turns with the phone, and decides itself what shows.
   */
  readonly place: 'button' | 'over' | 'foot' | 'always'
  readonly key: string
  readonly Content: ComponentType<{ readonly map: MapController }>
  /** For a `button` that is there also while the map turns with the phone. */
  readonly staysWhileTurning?: boolean
}

/**
 * What the user does with the map beside looking at their devices, one thing at a time: `bloc.setMode(windMode)`. It has
 * the foot of the map for itself, as high as a device's card.
 */
export interface MapMode {
  readonly Content: ComponentType<{ readonly map: MapController; readonly onClose: () => void }>
  /** Takes the taps, also those on devices. Without it a device opens, and anything else ends the mode. */
  readonly onTap?: (map: MapController, point: LocationCoordinates) => void
  /** The page's own controls give way, and the mode takes care of the map's place itself. */
  readonly isAlone?: boolean
  /** What the user is making stays behind the card of a device. */
  readonly waits?: boolean
  /** The middle of the map counts, and is marked. */
  readonly hasCenterTarget?: boolean
}
