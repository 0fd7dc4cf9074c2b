/*
 * Uses four chips of 50 and a counter of 20: at 201 the last fits since 50 < 201 - 150, at 60 none
 * does since 50 ≥ 60 - 20.
 */
import { expect, it } from 'vitest'
import { countChipsThatFit } from './count_chips_that_fit'

it.each([
  { name: 'the last chip may use the counter’s space', available: 201, shown: 4 },
  { name: 'a chip that just touches the edge doesn’t fit', available: 200, shown: 3 },
  { name: 'nothing fits', available: 60, shown: 0 },
])('chips on one line: $name', ({ available, shown }) => {
  expect(countChipsThatFit([50, 50, 50, 50], available, 20)).toBe(shown)
})
