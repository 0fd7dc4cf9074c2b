/*
 * Adjusts loaded weather to the present moment, so that data kept for hours can still be shown. Up
 * to an hour after loading the measurements stand; from then on, the first forecast hour that
 * isn't over replaces them. The same hour filter trims the hourly groups, while days are compared
 * by their date at the forecast's place.
 */
import { getMillisecondsSince } from '../../../../kernel/clock'
import type { WeatherCurrentModel, WeatherPeriodHourlyModel } from '../../../../models/weather/weather_models'
import { countDaysBetween } from '../../../../utils/calendar_periods'
import { getDateFromWeatherTime, getTodayAtWeatherLocation } from '../../../../widgets/weather/weather_formats'
import type { WeatherDataContainer } from './weather_use_case'

const hourMs = 3_600_000

type Hours = readonly WeatherPeriodHourlyModel[]

/**
 * An hour stays until it has fully passed: at 17:10 the one from 17:00 is kept, since it began
 * after 16:10, and the one from 16:00 is dropped.
 */
export const removePastWeatherHours = (hours: Hours): Hours =>
  hours.filter(({ datetime }) => datetime.epochMs > Date.now() - hourMs)

/** Returns the measured weather, or the forecast for this hour if the measurements are more than an hour old. */
export function getCurrentWeatherOrForecast(weather: WeatherDataContainer): WeatherCurrentModel {
  const { current, loadedAt } = weather
  // Flattening skips empty day groups. If all forecast hours have passed too, `hour` is undefined
  // and the old measurements are returned.
  const hour =
    getMillisecondsSince(loadedAt) < hourMs ? undefined : removePastWeatherHours(weather.hourlyByDay.flat())[0]
  if (!hour) return current
  const { datetime, tempF, feelsLikeF, windDirDeg, windDir, humidity, cloudCov, summary, icon } = hour
  return {
    ...current,
    ...{ datetime, tempF, feelsLikeF, windDirDeg, windDir, humidity, cloudCov, summary, icon },
    windSpeedMI: hour.windSpeedMi,
    windGustMI: hour.windGustMi,
    visibilityMI: hour.visibilityMi,
    pressureIN: hour.pressureIn,
  }
}

/** Removes past days and hours from weather data, which may have been loaded the day before. */
export function removePastWeatherDaysAndHours(weather: WeatherDataContainer): WeatherDataContainer {
  const daily = weather.daily.filter(
    ({ datetime }) => countDaysBetween(getTodayAtWeatherLocation(datetime), getDateFromWeatherTime(datetime)) >= 0,
  )
  // `sunmoon` belongs to a day, so once a day has been dropped it comes from the first remaining
  // one, or stays as it was if there is none.
  const isNewDay = daily.length < weather.daily.length
  const current = getCurrentWeatherOrForecast(weather)
  return {
    ...weather,
    current: isNewDay ? { ...current, sunmoon: daily[0]?.sunmoon ?? current.sunmoon } : current,
    daily,
    hourlyByDay: weather.hourlyByDay.map(removePastWeatherHours),
  }
}
