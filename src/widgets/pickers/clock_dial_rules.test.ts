import { describe, expect, it } from 'vitest'
import { applyTypedHourOrMinute, getTimeAtDialPosition } from './clock_dial_rules'

const time = Temporal.PlainTime.from('19:32')

/** Position of an hour on the dial: 3 is on the right. */
const at = (oClock: number, reach = 0.79) => ({
  x: Math.sin((oClock / 12) * 2 * Math.PI) * reach,
  y: -Math.cos((oClock / 12) * 2 * Math.PI) * reach,
})

describe('the dial', () => {
  it.each([
    {
      name: 'an hour stays in its half of the day',
      point: at(12),
      mode: 'hour',
      touch: 'tap',
      twelve: true,
      gives: '12:32',
    },
    { name: 'the outer ring is the morning', point: at(12), mode: 'hour', touch: 'tap', twelve: false, gives: '00:32' },
    {
      name: 'the inner ring is the afternoon',
      point: at(3, 0.5),
      mode: 'hour',
      touch: 'tap',
      twelve: false,
      gives: '15:32',
    },
    {
      name: 'a tap selects a multiple of five minutes',
      point: at(11.7),
      mode: 'minute',
      touch: 'tap',
      twelve: true,
      gives: '19:00',
    },
    { name: 'a drag selects any minute', point: at(11.6), mode: 'minute', touch: 'drag', twelve: true, gives: '19:58' },
  ] as const)('$name', ({ point, mode, touch, twelve, gives }) => {
    expect(getTimeAtDialPosition(point, mode, touch, twelve, time).toString({ smallestUnit: 'minute' })).toBe(gives)
  })
})

describe('typed times', () => {
  it.each([
    ['7', 'hour', true, '19:32'],
    ['12', 'hour', true, '12:32'],
    ['0', 'hour', true, undefined],
    ['25', 'hour', false, undefined],
    ['7', 'minute', true, '19:07'],
    ['60', 'minute', true, undefined],
    ['', 'minute', true, undefined],
  ] as const)('parses "%s" as %s (12-hour format: %s): %s', (typed, mode, twelve, gives) => {
    expect(applyTypedHourOrMinute(typed, mode, twelve, time)?.toString({ smallestUnit: 'minute' })).toBe(gives)
  })
})
