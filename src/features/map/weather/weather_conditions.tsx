import type { MarkerWeatherInfoModel } from '../../../models/weather/marker_weather_info_model'
import { parseWeatherTime } from '../../../models/weather/weather_models'
import { measurementUnit } from '../../../storage/display_preferences'
import { useStoredPreference } from '../../../storage/preference_store'
import text from '../../../theme/text.module.css'
import type { TimeWithUtcOffset } from '../../../utils/camera_time'
import { DistanceMiAndKmFormatter, PressureFormatter, WindFormatter } from '../../../utils/units'
import { Visibility } from '../../../widgets/icons/assets/map_markers'
import { Humidity, Moonrise, Moonset, Na, Pressure, Sunrise, Sunset, Wind } from '../../../widgets/icons/assets/weather'
import { moonIcons } from '../../../widgets/icons/battery_and_moon_icons'
import { Icon } from '../../../widgets/icons/icon'
import {
  formatMeasurementOrDash,
  formatPercent,
  formatTemperature,
  formatWeatherTimeOfDay,
} from '../../../widgets/weather/weather_formats'
import { getWeatherIcon, isBetweenSunsetAndSunrise, parseMoonPhase } from '../../../widgets/weather/weather_icons'
import { weatherTexts as texts } from '../../../widgets/weather/weather_texts'
import { WeatherValueTile } from './current_weather'
import styles from './weather_panel.module.css'

interface WeatherConditionsProps {
  readonly weather: MarkerWeatherInfoModel
  /** Local time at the place, such as "2024-05-01T06:30". */
  readonly observedAt?: string | undefined
}

/** The weather at the time and place of an observation. */
export function WeatherConditions({ weather, observedAt }: WeatherConditionsProps) {
  const [unit] = useStoredPreference(measurementUnit)
  const wind = new WindFormatter(unit)
  const phase = parseMoonPhase(weather.moonPhase)
  const miles = weather.visibility
  const distance = new DistanceMiAndKmFormatter(unit)
  const visibility =
    miles === undefined ? texts.unknown : `${Math.round(distance.toDisplayUnit(miles))} ${distance.unitLabel()}`
  return (
    <section className={styles.section}>
      <div className={styles.now}>
        <Icon of={getWeatherIcon(weather.icon, wasNight(weather, observedAt)) ?? Na} size={48} />
        <span className={text.headlineMedium} data-testid="non_editable_conditions_temperature_value">
          {formatTemperature(weather.temperature, unit)}
        </span>
        <span className={text.bodyLarge} data-testid="non_editable_conditions_weather_summary_value">
          {weather.summary}
        </span>
      </div>
      <dl className={styles.tiles}>
        <WeatherValueTile
          icon={Wind}
          name={texts.wind}
          testId="non_editable_conditions_wind"
          value={formatMeasurementOrDash(wind, weather.wind)}
          note={
            weather.windGust !== undefined && (
              <span data-testid="non_editable_conditions_wind_gust_value">
                {texts.gusts(wind.format(weather.windGust))}
              </span>
            )
          }
        />
        <WeatherValueTile
          testId="non_editable_conditions_pressure"
          icon={Pressure}
          name={texts.pressure}
          value={formatMeasurementOrDash(new PressureFormatter(unit), weather.pressure)}
        />
        <WeatherValueTile icon={Humidity} name={texts.humidity} value={formatPercent(weather.humidity)} />
        <WeatherValueTile
          testId="non_editable_conditions_visibility"
          icon={Visibility}
          name={texts.visibility}
          value={visibility}
        />
        <WeatherValueTile
          testId="non_editable_day_stats_sunrise"
          icon={Sunrise}
          name={texts.weatherSunrise}
          value={timeOf(weather.sunrise)}
        />
        <WeatherValueTile
          testId="non_editable_day_stats_sunset"
          icon={Sunset}
          name={texts.weatherSunset}
          value={timeOf(weather.sunset)}
        />
        <WeatherValueTile
          testId="non_editable_day_stats_moonrise"
          icon={Moonrise}
          name={texts.weatherMoonrise}
          value={timeOf(weather.moonrise)}
        />
        <WeatherValueTile
          testId="non_editable_day_stats_moonset"
          icon={Moonset}
          name={texts.weatherMoonset}
          value={timeOf(weather.moonset)}
        />
      </dl>
      {phase && (
        <div className={styles.now}>
          <Icon of={moonIcons[phase]} size={48} />
          <p>
            <span className={text.titleMedium} data-testid="non_editable_day_stats_moon_phase_value">
              {texts.moonPhase[phase]}
            </span>
            <br />
            <span className={text.bodyMedium} data-testid="non_editable_day_stats_illumination_value">
              {texts.weatherIllumination(formatPercent(weather.moonIllumination))}
            </span>
          </p>
        </div>
      )}
    </section>
  )
}

const timeOf = (written: string | undefined): string => formatWeatherTimeOfDay(parseTime(written))

/** Parses a time. Returns undefined if that fails, since markers from other apps may contain any text. */
function parseTime(text: string | undefined): TimeWithUtcOffset | undefined {
  try {
    return text === undefined ? undefined : parseWeatherTime(text)
  } catch {
    return undefined
  }
}

/**
 * Whether an observation was at night. `observedAt` has no UTC offset, so this uses the offset of the time of sunrise.
 */
function wasNight({ sunrise, sunset }: MarkerWeatherInfoModel, observedAt: string | undefined): boolean {
  const sun = { sunrise: parseTime(sunrise), sunset: parseTime(sunset) }
  const observed = parseTime(observedAt)
  return (
    observed !== undefined &&
    sun.sunrise !== undefined &&
    isBetweenSunsetAndSunrise(observed.epochMs - sun.sunrise.offsetMs, sun)
  )
}
