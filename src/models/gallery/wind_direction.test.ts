import { expect, it } from 'vitest'
import {
  type WindDirection,
  windDirectionFromDegrees,
  windDirectionRanges,
  windDirectionValues,
} from './wind_direction'

it.each<[WindDirection[], string]>([
  [['north'], '0-11 349-360'],
  [['northNorthWest', 'north'], '0-11 327-360'],
  [['north', 'northNorthEast'], '0-33 349-360'],
  [['south', 'east', 'eastSouthEast'], '79-123 169-191'],
  [['northNorthWest'], '327-348'],
  [[...windDirectionValues], '0-360'],
  [[], ''],
])('converts %j to the ranges %s', (directions, expected) => {
  const ranges = windDirectionRanges(directions).map(({ from, to }) => `${from}-${to}`)
  expect(ranges.join(' ')).toBe(expected)
})

it.each([
  [0, 'north'],
  [11.9, 'north'],
  [12, 'northNorthEast'],
  [33.5, 'northNorthEast'],
  [101, 'east'],
  [102, 'eastSouthEast'],
  [348.9, 'northNorthWest'],
  [349, 'north'],
  [360, 'north'],
])('converts %f degrees to %s', (degrees, direction) => {
  expect(windDirectionFromDegrees(degrees)).toBe(direction)
})
