import { describe, expect, it } from 'vitest'
import { DurationRange } from './duration_range'

describe('DurationRange', () => {
  it.each([
    { name: 'a second before the lower bound', bounds: [5, 1800], minute: 0, second: 3, seconds: 5 },
    { name: 'a valid second of the first minute', bounds: [5, 1800], minute: 0, second: 40, seconds: 40 },
    { name: 'a second after the upper bound', bounds: [5, 1800], minute: 30, second: 40, seconds: 1800 },
    { name: 'from the first minute to the last one', bounds: [30, 90], minute: 1, second: 59, seconds: 90 },
    { name: 'from the last minute to the first one', bounds: [30, 90], minute: 0, second: 10, seconds: 30 },
    { name: 'both bounds in one minute', bounds: [90, 100], minute: 1, second: 59, seconds: 100 },
  ] as const)('stays within its bounds: $name', ({ bounds: [min, max], minute, second, seconds }) => {
    expect(new DurationRange(min, max).fit(minute, second)).toBe(seconds)
  })
})
