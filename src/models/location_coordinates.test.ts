import { expect, it } from 'vitest'
import { avoidDefaultDeviceCoordinates, defaultDeviceCoordinates, hasValidLocation } from './location_coordinates'

it('recognizes a location that the user has set, even at the default coordinates', () => {
  expect(hasValidLocation(defaultDeviceCoordinates)).toBe(false)
  const closeBy = { lon: -100.000_000_4, lat: 32.000_000_4 }
  expect(
    [defaultDeviceCoordinates, closeBy].map(place => hasValidLocation(avoidDefaultDeviceCoordinates(place))),
  ).toEqual([true, true])
  expect(avoidDefaultDeviceCoordinates({ lon: -100, lat: 33 })).toEqual({ lon: -100, lat: 33 })
})
