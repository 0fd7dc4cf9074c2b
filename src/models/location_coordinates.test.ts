import { expect, it } from 'vitest'
import { avoidCoordinatesOfUnplacedDevices, defaultDeviceCoordinates, hasValidLocation } from './location_coordinates'

it('recognizes a location that the user has set, even at the default coordinates', () => {
  expect(hasValidLocation(defaultDeviceCoordinates)).toBe(false)
  const closeBy = { lon: -100.000_000_4, lat: 32.000_000_4 }
  expect(
    [defaultDeviceCoordinates, closeBy].map(place => hasValidLocation(avoidCoordinatesOfUnplacedDevices(place))),
  ).toEqual([true, true])
  expect(avoidCoordinatesOfUnplacedDevices({ lon: -100, lat: 33 })).toEqual({ lon: -100, lat: 33 })
})
