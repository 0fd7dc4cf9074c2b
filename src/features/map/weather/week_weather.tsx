import type { WeatherPeriodModel } from '../../../models/weather/weather_models'
import { measurementUnit } from '../../../storage/display_preferences'
import { useStoredPreference } from '../../../storage/preference_store'
import text from '../../../theme/text.module.css'
import { WindFormatter } from '../../../utils/units'
import { Na } from '../../../widgets/icons/assets/weather'
import { Icon } from '../../../widgets/icons/icon'
import {
  formatMeasurementOrDash,
  formatPercent,
  formatRelativeDate,
  formatTemperature,
  getDateFromWeatherTime,
  getTodayAtWeatherLocation,
} from '../../../widgets/weather/weather_formats'
import { getWeatherIcon } from '../../../widgets/weather/weather_icons'
import { weatherTexts as texts } from '../../../widgets/weather/weather_texts'
import styles from './weather_panel.module.css'
import { WindArrow } from './wind_arrow'

/** The forecast for the coming days. `CurrentWeather` shows today. */
export function WeekWeather({ days }: { readonly days: readonly WeatherPeriodModel[] }) {
  const [unit] = useStoredPreference(measurementUnit)
  const [today, ...coming] = days
  if (!today || coming.length === 0) return null
  return (
    <section className={styles.section}>
      <h2 className={text.titleMedium}>{texts.weatherThisWeek}</h2>
      <ul className={styles.week}>
        {coming.map(({ datetime, icon, summary, pop, maxTempF, minTempF, windDirDeg, windSpeedMI }) => (
          <li key={datetime.epochMs}>
            <Icon of={getWeatherIcon(icon) ?? Na} size={32} />
            <div>
              <h3 className={text.bodyLarge}>
                {formatRelativeDate(getDateFromWeatherTime(datetime), getTodayAtWeatherLocation(datetime))}
              </h3>
              <p className={text.bodyMedium}>
                {[summary, pop && texts.chanceOfRain(formatPercent(pop))].filter(Boolean).join(', ')}
              </p>
              <p className={text.bodyMedium}>
                <WindArrow from={windDirDeg} speed={windSpeedMI} size={16} />{' '}
                {formatMeasurementOrDash(new WindFormatter(unit), windSpeedMI)}
              </p>
            </div>
            <p className={styles.range}>
              <strong className={text.titleMedium}>{formatTemperature(maxTempF, unit)}</strong>
              <span className={text.bodyMedium}>{formatTemperature(minTempF, unit)}</span>
            </p>
          </li>
        ))}
      </ul>
    </section>
  )
}
