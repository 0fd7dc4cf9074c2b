/*
 * Checks the switch from measured to forecast weather and the removal of past days and hours. Each
 * test moves a fake clock relative to `morning`, the load time, and passes partial weather
 * objects, hence the casts.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { WeatherPeriodHourlyModel } from '../../../../models/weather/weather_models'
import { getCurrentWeatherOrForecast, removePastWeatherDaysAndHours } from './current_weather'
import type { WeatherDataContainer } from './weather_use_case'

const hourMs = 3_600_000
const morning = Date.parse('2024-11-01T12:10:00Z')

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

/**
 * The first hour begins at 12:00 UTC, ten minutes before loading. Direction and speed encode the
 * hour's index: five hours after loading it is 17:10, so the hour from 17:00 gives 50 degrees and
 * speed 5.
 */
const forecast = Array.from({ length: 24 }, (_, hour) => ({
  datetime: { epochMs: morning - 10 * 60_000 + hour * hourMs, offsetMs: 0 },
  windDirDeg: hour * 10,
  windSpeedMi: hour,
})) as unknown as readonly WeatherPeriodHourlyModel[]

it.each([
  [0, 270, 3],
  [59, 270, 3],
  // The measurements are more than an hour old, so the forecast for the current hour is used instead.
  [5 * 60, 50, 5],
])('returns the current wind %d minutes after loading', (minutes, windDirDeg, windSpeedMI) => {
  vi.setSystemTime(morning + minutes * 60_000)
  const weather = { loadedAt: morning, current: { windDirDeg: 270, windSpeedMI: 3 }, hourlyByDay: [[], forecast] }
  expect(getCurrentWeatherOrForecast(weather as unknown as WeatherDataContainer)).toMatchObject({
    windDirDeg,
    windSpeedMI,
  })
})

it('removes past days by the place’s time zone, not the phone’s', () => {
  // Four in the morning in London is still yesterday evening in Chicago.
  const offsetMs = -5 * hourMs
  const daily = ['today', 'tomorrow', 'later'].map((summary, day) => ({
    datetime: { epochMs: morning + day * 24 * hourMs, offsetMs },
    summary,
    sunmoon: { moonPhase: summary },
  }))
  const weather = { loadedAt: morning, current: { sunmoon: 'today' }, hourlyByDay: [[], forecast], daily }
  // This is 04:10 UTC on the second day but 23:10 on the first day at the place, so no day is
  // over.
  vi.setSystemTime(morning + 16 * hourMs)
  expect(removePastWeatherDaysAndHours(weather as unknown as WeatherDataContainer).daily).toHaveLength(3)
  // Now it is 11:40 UTC and 06:40 at the place, so the first day is over. Of the hours, only the
  // one from 11:00 UTC is still running.
  vi.setSystemTime(morning + 23.5 * hourMs)
  const remaining = removePastWeatherDaysAndHours(weather as unknown as WeatherDataContainer)
  expect(remaining.daily.map(({ summary }) => summary)).toEqual(['tomorrow', 'later'])
  expect(remaining.current.sunmoon?.moonPhase).toBe('tomorrow')
  expect(remaining.hourlyByDay.map(({ length }) => length)).toEqual([0, 1])
})
