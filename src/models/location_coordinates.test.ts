import { expect, it } from 'vitest'
import { defaultDeviceCoordinates, hasValidLocation, shiftCoordinatesIfDefault } from './location_coordinates'

it('recognizes a location that the user has set, even at the default coordinates', () => {
  expect(hasValidLocation(defaultDeviceCoordinates)).toBe(false)
  const closeBy = { lon: -100.000_000_4, lat: 32.000_000_4 }
  expect([defaultDeviceCoordinates, closeBy].map(place => hasValidLocation(shiftCoordinatesIfDefault(place)))).toEqual([
    true,
    true,
  ])
  expect(shiftCoordinatesIfDefault({ lon: -100, lat: 33 })).toEqual({ lon: -100, lat: 33 })
})
