import { expect, it } from 'vitest'
import { defaultPlace, metersBetween } from '../../models/location_coordinates'
import { spreadAround } from './spread_around'

it('keeps 60 points at least 100 meters apart', () => {
  const places = spreadAround(defaultPlace, 60, 100)
  const distances = places.flatMap((place, at) => places.slice(at + 1).map(other => metersBetween(place, other)))
  expect(Math.min(...distances)).toBeGreaterThan(99)
  expect(Math.max(...distances)).toBeLessThan(1700)
})
