/*
 * Checks the pure rules behind typed range filters: parsing text, rejecting bad ranges, converting
 * to the stored unit and flipping the sign. The conversion tests use real formatters, so they
 * depend on how those round and convert.
 */
import { expect, it } from 'vitest'
import { type MeasurementFormatter, PressureFormatter, TemperatureFormatter, WindFormatter } from '../../utils/units'
import {
  convertRangeToStoredUnit,
  getRangeInputError,
  type MetricRange,
  parseTypedNumber,
  toggleMinusSign,
} from './range_input_rules'

it.each([
  ['12,5', 12.5],
  [' -20 ', -20],
  ['.5', 0.5],
  ['12.', 12],
  ['', Number.NaN],
  ['12 F', Number.NaN],
])('reads %j as %d', (text, number) => {
  // `toBe` compares with `Object.is`, so the NaN rows can pass, which they couldn't with `===`.
  expect(parseTypedNumber(text)).toBe(number)
})

it.each([
  ['the bounds as displayed', 26.05, 31.85, undefined],
  ['the next whole numbers', 26, 32, undefined],
  ['a value out of bounds', 25.9, 32, 'outside'],
  ['the same value twice', 30, 30, undefined],
  ['the wrong order', 31, 30, 'order'],
  ['no number', Number.NaN, 30, 'noNumber'],
])('checks an entered range: %s', (_, from, to, fault) => {
  // The bounds widen to 26 and 32. So 26.05 passes although it lies below 26.0501, while 25.9 is
  // outside.
  expect(getRangeInputError({ from, to }, { from: 26.0501, to: 31.85 })).toBe(fault)
})

it('stores the exact bounds, even if they are rounded in the user’s unit', () => {
  const pressure = { from: 26.0501, to: 31.85 }
  expect(convertRangeToStoredUnit({ from: 882, to: 1078 }, pressure, new PressureFormatter('metric'))).toEqual(pressure)
  expect(convertRangeToStoredUnit({ from: 26, to: 32 }, pressure, new PressureFormatter('imperial', 2))).toEqual(
    pressure,
  )
  // The limits of the scale have to survive the way to Celsius and back without drifting, so the
  // result is compared with the exact numbers.
  const degrees = { from: -20, to: 110 }
  const metric = new TemperatureFormatter('metric')
  const shown = { from: metric.toDisplayUnit(-20), to: metric.toDisplayUnit(110) }
  expect(getRangeInputError(shown, shown)).toBeUndefined()
  expect(convertRangeToStoredUnit(shown, degrees, metric)).toEqual(degrees)
})

it.each<[MeasurementFormatter, shown: number, bounds: MetricRange, included: number[], excluded: number[]]>([
  [new WindFormatter('metric'), 5, { from: 0, to: 185 }, [10.1, 12.3], [10, 12.4]],
  [new WindFormatter('metric'), 5.2, { from: 0, to: 185 }, [10.1, 12.3], [10, 12.4]],
  [new WindFormatter('metric'), 0, { from: 0, to: 185 }, [0, 0.1], [0.2]],
  [new WindFormatter('imperial'), 5, { from: 0, to: 185 }, [4.5, 5.4], [4.4, 5.5]],
  [new TemperatureFormatter('metric'), 10, { from: -20, to: 110 }, [50, 50.17], [49.9, 50.2]],
  [new TemperatureFormatter('metric'), -10.5, { from: -20, to: 110 }, [13.1, 12.95], [13.2, 12.9]],
  [new TemperatureFormatter('imperial'), 110, { from: -20, to: 110 }, [110], [109.9]],
  [new PressureFormatter('metric'), 1013, { from: 26.0501, to: 31.85 }, [29.92, 29.94], [29.91, 29.95]],
])(
  '%o: a filter for %d includes all values that are shown like this',
  (formatter, shown, bounds, included, excluded) => {
    // With the same number as both limits, the result spans the stored values that are displayed
    // as that number. An entered 5.2 counts as 5, since wind is shown without decimals.
    const { from, to } = convertRangeToStoredUnit({ from: shown, to: shown }, bounds, formatter)
    const isInRange = (value: number) => value >= from && value <= to
    // Comparing the filtered lists instead of booleans makes a failure name the values on the
    // wrong side.
    expect([included.filter(isInRange), excluded.filter(isInRange)]).toEqual([included, []])
  },
)

it('changes the sign of a number', () => {
  expect(['40', '-40', ''].map(toggleMinusSign)).toEqual(['-40', '40', '-'])
})
