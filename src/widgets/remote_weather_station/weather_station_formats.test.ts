import { expect, it } from 'vitest'
import { AppDeviceWeatherModel } from '../../models/camera/device_weather'
import { isBetweenSunsetAndSunrise } from '../weather/weather_icons'
import { formatWeatherStationReadings, windText } from './weather_station_formats'

const measured = (readings: object) => AppDeviceWeatherModel.parse(readings)

it.each([
  [0, 90, '0 mph'],
  // A very light wind still has a direction.
  [0.2, 90, '0.4 mph, E'],
  [4, 349, '9 mph, N'],
  [4, 11.2, '9 mph, N'],
  [4, 11.3, '9 mph, NNE'],
  [undefined, 90, '-'],
])('formats a wind of %s m/s from %s° as %s', (avgWindSpeed, windDirection, text) => {
  expect(windText(measured({ avgWindSpeed, windDirection }), 'imperial')).toBe(text)
})

it('parses moon phases with and without a space, and formats readings in the user’s unit', () => {
  const moonOf = (moonPhase?: string) => formatWeatherStationReadings(measured({ moonPhase }), 'metric')[1]?.value
  expect(['Waxing Crescent', 'WaxingCrescent', 'half', undefined].map(moonOf)).toEqual([
    'Waxing crescent',
    'Waxing crescent',
    '-',
    '-',
  ])
  const values = formatWeatherStationReadings(measured({ humidity: 54.9, pressure: 30, rainFall: 12.7 }), 'metric').map(
    ({ value }) => value,
  )
  expect(values).toEqual(['-', '-', '54 %', '1015 mbar', '12.7 mm', '-'])
})

it('detects the night between sunset and sunrise, even days later', () => {
  const at = (time: string) => ({ epochMs: Date.parse(time) })
  const sun = { sunrise: at('2024-11-01T07:30-05:00'), sunset: at('2024-11-01T18:05-05:00') }
  const times = ['2024-11-01T07:29', '2024-11-01T07:31', '2024-11-01T18:04', '2024-11-01T23:00', '2024-11-04T12:00']
  expect(times.map(time => isBetweenSunsetAndSunrise(at(`${time}-05:00`).epochMs, sun))).toEqual([
    true,
    false,
    false,
    true,
    false,
  ])
  expect(isBetweenSunsetAndSunrise(0, {})).toBe(false)
})
