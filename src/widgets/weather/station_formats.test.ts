import { expect, it } from 'vitest'
import { AppDeviceWeatherModel } from '../../models/camera/device_weather'
import { readingsOf, windText } from './station_formats'

const measured = (readings: object) => AppDeviceWeatherModel.parse(readings)

it.each([
  [0, 90, '0 mph'],
  // A light air is no calm.
  [0.2, 90, '0.4 mph, E'],
  [4, 349, '9 mph, N'],
  [4, 11.2, '9 mph, N'],
  [4, 11.3, '9 mph, NNE'],
  [undefined, 90, '-'],
])('tells a wind of %s m/s from %s° as %s', (avgWindSpeed, windDirection, text) => {
  expect(windText(measured({ avgWindSpeed, windDirection }), 'imperial')).toBe(text)
})

it('reads the moon’s phase with and without a blank, and shows what was measured in the user’s unit', () => {
  const moonOf = (moonPhase?: string) => readingsOf(measured({ moonPhase }), 'metric')[1]?.value
  expect(['Waxing Crescent', 'WaxingCrescent', 'half', undefined].map(moonOf)).toEqual([
    'Waxing crescent',
    'Waxing crescent',
    '-',
    '-',
  ])
  const values = readingsOf(measured({ humidity: 54.9, pressure: 30, rainFall: 12.7 }), 'metric').map(
    ({ value }) => value,
  )
  expect(values).toEqual(['-', '-', '54 %', '1015 mbar', '12.7 mm', '- – -'])
})
