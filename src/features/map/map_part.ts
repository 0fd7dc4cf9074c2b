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
   * draws on it. What stands at the `foot` gives way to cards and modes.
   */
  readonly place: 'button' | 'over' | 'foot'
  readonly key: string
  readonly Content: ComponentType<{ readonly map: MapController }>
}

/**
 * What the user does with the map beside looking at their devices, one thing at a time: `bloc.setMode(windMode)`. It has
 * the foot of the map for itself, as high as a device's card.
 */
export interface MapMode {
  readonly Content: ComponentType<{ readonly map: MapController; readonly onClose: () => void }>
  /** Takes the taps, also those on devices. Without it a device opens, and anything else ends the mode. */
  readonly onTap?: (map: MapController, point: LocationCoordinates) => void
}
