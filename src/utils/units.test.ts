/*
 * Checks the path from a stored value to the shown text: conversion to the user's unit, rounding
 * or truncation there, then the unit label. The stored unit is fixed for each quantity, except
 * that wind and short lengths take it as an optional argument. Typed values go the opposite way
 * and must come back unchanged.
 */
import { expect, it } from 'vitest'
import {
  DistanceInchAndMmFormatter,
  DistanceMiAndKmFormatter,
  DistanceYdAndMetersFormatter,
  type MeasurementFormatter,
  PressureFormatter,
  RainfallInchAndMmFormatter,
  TemperatureFormatter,
  WindFormatter,
} from './units'

it.each<[MeasurementFormatter, number, string]>([
  [new TemperatureFormatter('imperial'), 50, '50 °F'],
  [new TemperatureFormatter('metric'), 50, '10 °C'],
  [new TemperatureFormatter('metric'), 0, '-17.7 °C'],
  [new TemperatureFormatter('metric'), 31.9, '0 °C'],
  [new PressureFormatter('imperial'), 29.987, '29.9 inHg'],
  [new PressureFormatter('imperial'), 30, '30.0 inHg'],
  [new PressureFormatter('metric'), 29.92, '1013 mbar'],
  [new PressureFormatter('metric'), 30, '1015 mbar'],
  [new WindFormatter('metric'), 10, '4 m/s'],
  [new WindFormatter('metric'), 0.5, '0.2 m/s'],
  [new WindFormatter('metric'), 1.1, '0.5 m/s'],
  [new WindFormatter('metric'), 2.2, '1 m/s'],
  [new WindFormatter('imperial'), 12.6, '13 mph'],
  [new WindFormatter('imperial'), 0.46, '0.5 mph'],
  [new WindFormatter('imperial', 'metric'), 10, '22 mph'],
  [new DistanceYdAndMetersFormatter('metric'), 100, '91 m'],
  [new DistanceMiAndKmFormatter('metric'), 1, '1.61 km'],
  [new DistanceMiAndKmFormatter('imperial'), 1.5, '1.50 mi'],
  [new TemperatureFormatter('metric', false), 50, '10°C'],
  [new PressureFormatter('imperial', 2), 29.987, '29.98 inHg'],
  [new DistanceInchAndMmFormatter('imperial'), 2.54, '2.54″'],
  [new DistanceInchAndMmFormatter('metric'), 0.33, '8.4 mm'],
  [new RainfallInchAndMmFormatter('imperial'), 10, '0.39″'],
  [new RainfallInchAndMmFormatter('metric'), 2.5, '2.5 mm'],
])('%o formats %d as %s', (formatter, stored, shown) => {
  expect(formatter.format(stored)).toBe(shown)
})

// Since the display truncates, a tiny floating-point error below the typed value would show the
// next lower step. Removing such errors before truncating prevents this.
it('converts a typed value to the stored unit and back without changing it', () => {
  const temperature = new TemperatureFormatter('metric')
  const pressure = new PressureFormatter('metric')
  // Counts in whole tenths, from -40.0 to 50.0 °C, so that the loop itself adds no rounding
  // errors.
  for (let celsius = -400; celsius <= 500; celsius++)
    expect(temperature.toDisplayUnit(temperature.fromDisplayUnit(celsius / 10))).toBeCloseTo(celsius / 10, 9)
  for (let millibars = 880; millibars <= 1080; millibars++)
    expect(pressure.toDisplayUnit(pressure.fromDisplayUnit(millibars))).toBe(millibars)
})

it('formats ranges and inches with the right unit symbols', () => {
  const metric = new TemperatureFormatter('metric')
  expect(metric.formatRange(-20, 110)).toBe('-28.8 - 43.3 °C')
  expect(metric.formatRange(32, 50, false)).toBe('0 °C - 10 °C')
  const pressure = new PressureFormatter('imperial')
  // The inch symbol follows the number directly, and an empty label leaves no trailing space.
  expect([pressure.format(30, 'symbolWithNoSpace'), pressure.format(30, 'none')]).toEqual(['30.0″', '30.0'])
  expect(new RainfallInchAndMmFormatter('imperial').format(10, 'title')).toBe('0.39 in')
})
