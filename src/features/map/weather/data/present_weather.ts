import { ageMs } from '../../../../kernel/clock'
import type { WeatherCurrentModel, WeatherPeriodHourlyModel } from '../../../../models/weather/weather_models'
import { daysBetween } from '../../../../utils/periods'
import { placeDateOf, todayAt } from '../../../../widgets/weather/weather_formats'
import type { WeatherDataContainer } from './weather_use_case'

const hourMs = 3_600_000

type Hours = readonly WeatherPeriodHourlyModel[]

/** From the present hour on. */
export const withoutPast = (hours: Hours): Hours =>
  hours.filter(({ datetime }) => datetime.epochMs > Date.now() - hourMs)

/**
 * The weather now, also for who has had no signal for hours: what was measured in the morning says nothing of the
 * evening's wind, while the forecast of that morning does.
 */
export function presentWeather(weather: WeatherDataContainer): WeatherCurrentModel {
  const { current, loadedAt } = weather
  const hour = ageMs(loadedAt) < hourMs ? undefined : withoutPast(weather.hourlyByDay.flat())[0]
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

/** What is still worth telling of a forecast that may have been heard last night. */
export function weatherFromNowOn(weather: WeatherDataContainer): WeatherDataContainer {
  const daily = weather.daily.filter(({ datetime }) => daysBetween(todayAt(datetime), placeDateOf(datetime)) >= 0)
  const isNewDay = daily.length < weather.daily.length
  const current = presentWeather(weather)
  return {
    ...weather,
    current: isNewDay ? { ...current, sunmoon: daily[0]?.sunmoon ?? current.sunmoon } : current,
    daily,
    hourlyByDay: weather.hourlyByDay.map(withoutPast),
  }
}
