import { CurrentWeather } from './current_weather'
import { removePastWeatherDaysAndHours } from './data/current_weather'
import type { WeatherDataContainer } from './data/weather_use_case'
import { HourlyWeather } from './hourly_weather'
import { MoonPhaseForecast } from './moon_phase_forecast'
import styles from './weather_panel.module.css'
import { WeekWeather } from './week_weather'

/** All weather data of a place: now, by the hour, for the week, and the moon. */
export function WeatherPanel({ weather }: { readonly weather: WeatherDataContainer }) {
  const present = removePastWeatherDaysAndHours(weather)
  const { current, daily, hourlyByDay } = present
  return (
    <div className={styles.panel}>
      <CurrentWeather weather={present} />
      <HourlyWeather days={hourlyByDay} sunmoon={current.sunmoon} />
      <WeekWeather days={daily} />
      <MoonPhaseForecast current={current} days={daily} />
    </div>
  )
}
