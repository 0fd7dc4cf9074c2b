import { expect, it } from 'vitest'
import { defaultDeviceCoordinates, getDistanceInMeters } from '../../models/location_coordinates'
import { getSpacedPointsAroundCenter } from './spaced_points_around_center'

it('keeps 60 points at least 100 meters apart', () => {
  const places = getSpacedPointsAroundCenter(defaultDeviceCoordinates, 60, 100)
  const distances = places.flatMap((place, at) => places.slice(at + 1).map(other => getDistanceInMeters(place, other)))
  expect(Math.min(...distances)).toBeGreaterThan(99)
  expect(Math.max(...distances)).toBeLessThan(1700)
})
