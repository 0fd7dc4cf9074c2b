import { expect, it } from 'vitest'
import { defaultDeviceCoordinates, hasValidLocation, moveAwayFromDefaultLocation } from './location_coordinates'

it('recognizes a location that the user has set, even at the default coordinates', () => {
  expect(hasValidLocation(defaultDeviceCoordinates)).toBe(false)
  const closeBy = { lon: -100.000_000_4, lat: 32.000_000_4 }
  expect(
    [defaultDeviceCoordinates, closeBy].map(place => hasValidLocation(moveAwayFromDefaultLocation(place))),
  ).toEqual([true, true])
  expect(moveAwayFromDefaultLocation({ lon: -100, lat: 33 })).toEqual({ lon: -100, lat: 33 })
})
