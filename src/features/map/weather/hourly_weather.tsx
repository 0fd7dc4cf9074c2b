import { Tabs } from '@base-ui/react/tabs'
import { ArrowDown, ArrowUp } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { SunMoonModel, WeatherPeriodHourlyModel } from '../../../models/weather/weather_models'
import { measurementUnit } from '../../../storage/display_preferences'
import { useStoredPreference } from '../../../storage/preference_store'
import text from '../../../theme/text.module.css'
import { localDateTime } from '../../../utils/camera_time'
import { PressureFormatter, WindFormatter } from '../../../utils/units'
import { Drop, Humidity, Na, Pressure, Wind } from '../../../widgets/icons/assets/weather'
import { Icon, type IconComponent } from '../../../widgets/icons/icon'
import {
  formatHour,
  formatPercent,
  formatRelativeDate,
  formatTemperature,
  getAirPressureTrendFromChange,
  getDateFromWeatherTime,
  getTodayAtWeatherLocation,
} from '../../../widgets/weather/weather_formats'
import { getWeatherIcon, isBetweenSunsetAndSunrise } from '../../../widgets/weather/weather_icons'
import { weatherTexts as texts } from '../../../widgets/weather/weather_texts'
import styles from './weather_panel.module.css'
import { WindArrow } from './wind_arrow'

const maxDays = 7

interface HourlyWeatherProps {
  readonly days: readonly (readonly WeatherPeriodHourlyModel[])[]
  /** Today's sunrise and sunset, which determine the icons for hours at night. */
  readonly sunmoon: SunMoonModel | undefined
}

/** The hourly forecast of a day, with tabs for the other days. */
export function HourlyWeather({ days, sunmoon }: HourlyWeatherProps) {
  const shown = days.flatMap(hours => (hours[0] ? [{ date: getDateFromWeatherTime(hours[0].datetime), hours }] : []))
  const [day, setDay] = useState(0)
  if (shown.length === 0) return null
  return (
    <section className={styles.section}>
      <h2 className={text.titleMedium}>{texts.weatherHourly}</h2>
      <Tabs.Root value={Math.min(day, shown.length - 1)} onValueChange={setDay}>
        <Tabs.List className={styles.days} aria-label={texts.days}>
          {shown.slice(0, maxDays).map(({ date, hours }, index) => (
            <Tabs.Tab key={date.toString()} className={`${styles.day} ${text.labelLarge}`} value={index}>
              {formatRelativeDate(date, hours[0] && getTodayAtWeatherLocation(hours[0].datetime))}
            </Tabs.Tab>
          ))}
        </Tabs.List>
        {shown.slice(0, maxDays).map(({ date, hours }, index) => (
          <Tabs.Panel key={date.toString()} className={styles.hours} value={index}>
            <Hours hours={hours} sunmoon={sunmoon} />
          </Tabs.Panel>
        ))}
      </Tabs.Root>
    </section>
  )
}

function Hours({
  hours,
  sunmoon,
}: Pick<HourlyWeatherProps, 'sunmoon'> & { readonly hours: readonly WeatherPeriodHourlyModel[] }) {
  const [unit] = useStoredPreference(measurementUnit)
  const wind = new WindFormatter(unit)
  const pressure = new PressureFormatter(unit, 2)
  const row = (name: string, icon: IconComponent, cell: (hour: WeatherPeriodHourlyModel) => ReactNode) => (
    <tr>
      <th scope="row">
        <span role="img" aria-label={name}>
          <Icon of={icon} size={20} />
        </span>
      </th>
      {hours.map(hour => (
        <td key={hour.datetime.epochMs}>{cell(hour)}</td>
      ))}
    </tr>
  )
  return (
    <table className={text.bodyMedium}>
      <thead>
        <tr>
          <td />
          {hours.map(({ datetime }) => (
            <th key={datetime.epochMs} scope="col">
              {formatHour(localDateTime(datetime))}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {row(texts.sky, getWeatherIcon('pcloudy') ?? Na, ({ datetime, icon, summary, tempF }) => (
          <>
            <span {...(summary && { role: 'img', 'aria-label': summary })}>
              <Icon of={getWeatherIcon(icon, isBetweenSunsetAndSunrise(datetime.epochMs, sunmoon)) ?? Na} />
            </span>
            <strong className={text.titleMedium}>{formatTemperature(tempF, unit)}</strong>
          </>
        ))}
        {row(texts.wind, Wind, ({ windDirDeg, windDir, windSpeedMi }) => (
          <>
            <WindArrow from={windDirDeg} speed={windSpeedMi} />
            <span>{windSpeedMi === undefined ? texts.unknown : wind.format(windSpeedMi)}</span>
            <span className={styles.quiet}>{windSpeedMi !== 0 && windDir}</span>
          </>
        ))}
        {row(texts.rain, Drop, ({ pop }) => (
          <>
            <span>{formatPercent(pop)}</span>
            {pop !== undefined && (
              <span className={styles.bar} style={{ width: `${Math.max(4, pop)}%` }} data-empty={pop === 0} />
            )}
          </>
        ))}
        {row(texts.humidity, Humidity, ({ humidity }) => formatPercent(humidity))}
        {row(texts.pressure, Pressure, ({ pressureIn, pressureChange }) => {
          const trend = getAirPressureTrendFromChange(pressureChange)
          return (
            <>
              <span>
                {pressureIn === undefined ? texts.unknown : pressure.formatNumber(pressure.toDisplayUnit(pressureIn))}
              </span>
              {trend && (
                <span className={styles.quiet} role="img" aria-label={texts.trend[trend]}>
                  {trend === 'steady' ? '–' : <Icon of={trend === 'rising' ? ArrowUp : ArrowDown} size={16} />}
                </span>
              )}
            </>
          )
        })}
      </tbody>
    </table>
  )
}
