import { ageMs } from '../../kernel/clock'
import type { WeatherCurrentModel, WeatherPeriodHourlyModel } from '../../models/weather/weather_models'
import type { WeatherDataContainer } from './weather_use_case'

const hourMs = 3_600_000

/** Of a forecast that may have been heard long ago. */
export function presentHour({
  hourlyByDay,
}: Pick<WeatherDataContainer, 'hourlyByDay'>): WeatherPeriodHourlyModel | undefined {
  const hours = hourlyByDay.flat()
  return hours.findLast(({ datetime }) => datetime.epochMs <= Date.now()) ?? hours[0]
}

/**
 * The weather now, also for who has had no signal for hours: what was measured in the morning says nothing of the
 * evening's wind, while the forecast of that morning does.
 */
export function presentWeather(weather: WeatherDataContainer): WeatherCurrentModel {
  const { current, loadedAt } = weather
  const hour = ageMs(loadedAt) < hourMs ? undefined : presentHour(weather)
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
