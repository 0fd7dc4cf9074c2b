import { ageMs } from '../../../../kernel/clock'
import type { WeatherCurrentModel, WeatherPeriodHourlyModel } from '../../../../models/weather/weather_models'
import { daysBetween } from '../../../../utils/periods'
import { getDateAtWeatherLocation, getTodayAtWeatherLocation } from '../../../../widgets/weather/weather_formats'
import type { WeatherDataContainer } from './weather_use_case'

const hourMs = 3_600_000

type Hours = readonly WeatherPeriodHourlyModel[]

/** Removes the hours that are over. */
export const upcomingHours = (hours: Hours): Hours =>
  hours.filter(({ datetime }) => datetime.epochMs > Date.now() - hourMs)

/**
 * Returns the current weather. Data that was loaded more than an hour ago, for example because there is no connection,
 * also contains a forecast for the current hour. This is used instead of the old measurements.
 */
export function currentConditions(weather: WeatherDataContainer): WeatherCurrentModel {
  const { current, loadedAt } = weather
  const hour = ageMs(loadedAt) < hourMs ? undefined : upcomingHours(weather.hourlyByDay.flat())[0]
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
export function withoutPastWeather(weather: WeatherDataContainer): WeatherDataContainer {
  const daily = weather.daily.filter(
    ({ datetime }) => daysBetween(getTodayAtWeatherLocation(datetime), getDateAtWeatherLocation(datetime)) >= 0,
  )
  const isNewDay = daily.length < weather.daily.length
  const current = currentConditions(weather)
  return {
    ...weather,
    current: isNewDay ? { ...current, sunmoon: daily[0]?.sunmoon ?? current.sunmoon } : current,
    daily,
    hourlyByDay: weather.hourlyByDay.map(upcomingHours),
  }
}
