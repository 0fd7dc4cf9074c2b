import { expect, it } from 'vitest'
import * as z from 'zod/mini'
import { getRwsStatusHistory } from '../../cloud/api_calls/remote_weather_station'
import { splitIntoPeriods } from '../../utils/chart_time_intervals'
import { createWeatherStationChartData, fillShortGaps, getAirPressureTrends } from './weather_station_chart_data'

const start = Temporal.PlainDate.from('2024-05-01')
const now = { epochMs: 0, offsetMs: 0 }
const { responseSchema } = getRwsStatusHistory({ stationId: 'S', start: now, end: now, granularity: 'Daily' })
/** Parses readings in the server's format. */
const historyOf = (histories: Readonly<Record<string, readonly object[]>>) =>
  z.parse(
    responseSchema ?? z.never(),
    Object.entries(histories).map(([aggregation, pwsStatusHistoriesInfo]) => ({ aggregation, pwsStatusHistoriesInfo })),
  )
const at = (time: string, value: unknown) => ({ startDate: `2024-05-${time}:00-05:00`, value })

it('assigns readings to time slots by the station’s clock, and ignores invalid ones', () => {
  const history = historyOf({
    Temperature: [at('01T00:10', 51.5), at('01T00:20', '52.5'), at('01T03:00', 'warm'), at('01T23:55', 60)],
    AirPressure: [at('01T00:00', 1013.2), at('01T06:00', 29.95)],
    RainFall: [
      at('01T05:00', [
        { Key: 'AvgRainFall', Value: 9 },
        { Key: 'SumRainFall', Value: 2.5 },
      ]),
    ],
    WindDirection: [at('01T05:00', 359), at('01T05:00', 180), at('01T06:00', 185)],
  })
  const { temperature, pressure, rain, directions } = createWeatherStationChartData(history, 'day', start)
  expect(temperature).toHaveLength(288)
  expect(temperature.slice(1, 6)).toEqual([undefined, 51.5, 52, 52.5, undefined])
  expect(temperature.at(-1)).toBe(60)
  expect([pressure[0]?.toFixed(2), pressure[72]]).toEqual(['29.92', 29.95])
  expect(rain.indexOf(2.5)).toBe(5)
  expect(directions).toEqual({ north: 1, south: 2 })
})

it('has the hours of a week, and the high and low of each day, starting with the day before', () => {
  const high = (value: number) => [
    { key: 'AvgHighTemperature', value },
    { key: 'AvgLowTemperature', value: value - 20 },
  ]
  const history = historyOf({
    Temperature: [{ startDate: '2024-04-30T00:00:00-05:00', value: high(70) }, at('01T00:00', high(71))],
    TemperatureWeekly: [at('02T13:00', [{ key: 'AvgTemperature', value: 66 }])],
  })
  const { temperature, highs, lows } = createWeatherStationChartData(history, 'week', start)
  expect([temperature.length, temperature.indexOf(66)]).toEqual([168, 37])
  expect([highs.slice(0, 3), lows.slice(0, 2)]).toEqual([
    [70, 71, undefined],
    [50, 51],
  ])
})

it('adds up the rain of periods that are shorter than a bar', () => {
  const sum = (value: number) => [{ key: 'SumRainFall', value }]
  const readings = [at('01T05:00', sum(1)), at('01T05:05', sum(2)), at('01T05:05', sum(2.5)), at('01T06:00', 4)]
  const { rain } = createWeatherStationChartData(
    historyOf({ RainFall: [...readings, at('01T06:30', 3)] }),
    'day',
    start,
  )
  expect(rain.slice(4, 8)).toEqual([undefined, 3.5, 3, undefined])
})

it('interpolates between readings that are at most an hour apart', () => {
  const intervals = splitIntoPeriods('day', start, 'rws')
  const values = intervals.map((_, at) => (at === 0 ? 10 : at === 12 ? 22 : at === 25 ? 30 : undefined))
  const filled = fillShortGaps(values, intervals)
  expect(filled.slice(0, 14)).toEqual([10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, undefined])
})

it('reports an unchanged pressure as steady', () => {
  const pressures = Array.from({ length: 288 }, (_, at) => (at < 24 ? 29.9 : at < 72 ? 30 : at < 96 ? 29.8 : undefined))
  expect(getAirPressureTrends(pressures, 'day')).toEqual([
    'steady',
    'rising',
    'steady',
    'falling',
    ...Array(8).fill(undefined),
  ])
})
