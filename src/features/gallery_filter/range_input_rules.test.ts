import { expect, it } from 'vitest'
import { PressureFormatter, TemperatureFormatter } from '../../utils/units'
import { convertRangeToStoredUnit, getRangeInputError, parseTypedNumber, toggleMinusSign } from './range_input_rules'

it.each([
  ['12,5', 12.5],
  [' -20 ', -20],
  ['.5', 0.5],
  ['12.', 12],
  ['', Number.NaN],
  ['12 F', Number.NaN],
])('reads %j as %d', (text, number) => {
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
  expect(getRangeInputError({ from, to }, { from: 26.0501, to: 31.85 })).toBe(fault)
})

it('stores the exact bounds, even if they are rounded in the user’s unit', () => {
  const pressure = { from: 26.0501, to: 31.85 }
  expect(
    convertRangeToStoredUnit({ from: 882, to: 1078 }, pressure, pressure, new PressureFormatter('metric', 2)),
  ).toEqual(pressure)
  const degrees = { from: -20, to: 110 }
  const metric = new TemperatureFormatter('metric')
  const shown = { from: metric.toDisplayUnit(-20), to: metric.toDisplayUnit(110) }
  expect(getRangeInputError(shown, shown)).toBeUndefined()
  expect(convertRangeToStoredUnit({ from: 0, to: 50 }, degrees, degrees, metric)).toEqual({ from: 32, to: 110 })
})

it('changes the sign of a number', () => {
  expect(['40', '-40', ''].map(toggleMinusSign)).toEqual(['-40', '40', '-'])
})
