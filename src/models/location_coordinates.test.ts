import { expect, it } from 'vitest'
import { avoidDefaultPlace, defaultPlace, hasValidLocation } from './location_coordinates'

it('recognizes a location that the user has set, even at the default coordinates', () => {
  expect(hasValidLocation(defaultPlace)).toBe(false)
  const closeBy = { lon: -100.000_000_4, lat: 32.000_000_4 }
  expect([defaultPlace, closeBy].map(place => hasValidLocation(avoidDefaultPlace(place)))).toEqual([true, true])
  expect(avoidDefaultPlace({ lon: -100, lat: 33 })).toEqual({ lon: -100, lat: 33 })
})
