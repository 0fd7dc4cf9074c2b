import { defineServerEnum } from '../json_schemas'

/** Compass direction of a part of a panorama. */
export const ImageDirection = defineServerEnum({
  north: 'North',
  northNortheast: 'North_NorthEast',
  northeast: 'NorthEast',
  eastNortheast: 'East_NorthEast',
  east: 'East',
  eastSoutheast: 'East_SouthEast',
  southeast: 'SouthEast',
  southSoutheast: 'South_SouthEast',
  south: 'South',
  southSouthwest: 'South_SouthWest',
  southwest: 'SouthWest',
  westSouthwest: 'West_SouthWest',
  west: 'West',
  westNorthwest: 'West_NorthWest',
  northwest: 'NorthWest',
  northNorthwest: 'North_NorthWest',
  unknown: 'unknown',
})
export type ImageDirection = (typeof ImageDirection.members)[number]
