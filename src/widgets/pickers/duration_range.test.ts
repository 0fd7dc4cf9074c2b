import { describe, expect, it } from 'vitest'
import { DurationRange } from './duration_range'

describe('DurationRange', () => {
  it.each([
    { name: 'a second that the first minute lacks', bounds: [5, 1800], minute: 0, second: 3, seconds: 5 },
    { name: 'a second that the first minute has', bounds: [5, 1800], minute: 0, second: 40, seconds: 40 },
    { name: 'the last minute with only its first second', bounds: [5, 1800], minute: 30, second: 40, seconds: 1800 },
    { name: 'from one bound’s minute straight to the other’s', bounds: [30, 90], minute: 1, second: 59, seconds: 90 },
    { name: 'and back', bounds: [30, 90], minute: 0, second: 10, seconds: 30 },
    { name: 'both bounds in one minute', bounds: [90, 100], minute: 1, second: 59, seconds: 100 },
  ] as const)('keeps inside its bounds: $name', ({ bounds: [min, max], minute, second, seconds }) => {
    expect(new DurationRange(min, max).fit(minute, second)).toBe(seconds)
  })
})
