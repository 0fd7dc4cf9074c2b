/*
 * Checks that versions are compared part by part as numbers, and firmware builds by their last
 * part alone.
 */
import { expect, it } from 'vitest'
import { compareFirmwareBuildNumbers, compareVersions } from './versions'

it.each([
  ['11.24.121', '11.024.121', 0],
  ['3.10', '3.10.0', 0],
  ['3.9', '3.10', -1],
  ['11.024', '11.024.121', -1],
  ['7', '6.4.21', 1],
  ['6.4.21', 'unknown', Number.NaN],
  ['6.4.21', '7.x', Number.NaN],
  ['6.4.21', '', Number.NaN],
])('compares the versions %s and %s', (a, b, expected) => {
  // Only the sign is fixed: 11.024 against 11.024.121 gives 0 - 121, so -1. NaN stays NaN.
  expect(Math.sign(compareVersions(a, b))).toBe(expected)
})

it('compares firmware of different product families by build number', () => {
  expect(compareFirmwareBuildNumbers('30.024.105', '31.014.104')).toBeGreaterThan(0)
  expect(compareFirmwareBuildNumbers('31.014.103', '31.014.104')).toBeLessThan(0)
  expect(compareFirmwareBuildNumbers('31.014.103', 'latest')).toBeNaN()
})
