import { expect, it } from 'vitest'
import { avoidUnplacedDeviceCoordinates, hasValidLocation, unplacedDeviceCoordinates } from './location_coordinates'

it('recognizes a location that the user has set, even at the default coordinates', () => {
  expect(hasValidLocation(unplacedDeviceCoordinates)).toBe(false)
  const closeBy = { lon: -100.000_000_4, lat: 32.000_000_4 }
  expect(
    [unplacedDeviceCoordinates, closeBy].map(place => hasValidLocation(avoidUnplacedDeviceCoordinates(place))),
  ).toEqual([true, true])
  expect(avoidUnplacedDeviceCoordinates({ lon: -100, lat: 33 })).toEqual({ lon: -100, lat: 33 })
})
