import { useEffect, useState } from 'react'
import { useServerData } from '../../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { getMillisecondsSince } from '../../../kernel/clock'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { measurementUnit } from '../../../storage/display_preferences'
import { useStoredPreference } from '../../../storage/preference_store'
import text from '../../../theme/text.module.css'
import { WindFormatter } from '../../../utils/units'
import { convertTimestampToMs } from '../../../utils/unix_time'
import { Na } from '../../../widgets/icons/assets/weather'
import { Icon } from '../../../widgets/icons/icon'
import { formatMeasurementOrDash, formatTemperature } from '../../../widgets/weather/weather_formats'
import {
  getWeatherIcon,
  getWeatherStationIcon,
  isBetweenSunsetAndSunrise,
} from '../../../widgets/weather/weather_icons'
import { getDeviceLocationOrDefault } from '../camera_map_bloc'
import { getMapDeviceAnalyticsProperties } from '../device_analytics'
import { getCurrentWeatherOrForecast } from './data/current_weather'
import { type WeatherDataContainer, WeatherUseCase } from './data/weather_use_case'
import { WeatherSheet } from './lazy_weather_sheet'
import styles from './map_weather.module.css'
import { mapWeatherTexts as texts } from './map_weather_texts'
import { WindArrow } from './wind_arrow'

/** Delay before loading the weather. Avoids requests for device cards that the user only swipes past. */
const loadDelayMs = 400
/** How long a weather station's reading counts as current. */
const maxReadingAgeMs = 2 * 3_600_000

/** Temperature and wind at a device. A tap opens a sheet with all weather data. */
export function DeviceWeatherButton({ camera }: { readonly camera: AppCameraModel }) {
  const { name } = camera
  const point = getDeviceLocationOrDefault(camera)
  const place = useDependency(WeatherUseCase).of(point)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const [unit] = useStoredPreference(measurementUnit)
  const [hasStayed, setHasStayed] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setHasStayed(true), loadDelayMs)
    return () => clearTimeout(timer)
  }, [])
  const { data } = useServerData(place, { isNeeded: hasStayed })

  const open = async () => {
    analytics.track('Map_Camera_Weather', getMapDeviceAnalyticsProperties(camera))
    const onReload = () => analytics.track('Map_Camera_Weather_Reload', getMapDeviceAnalyticsProperties(camera))
    await feedback.sheet(WeatherSheet, { point, name, onReload }, { frame: 'own' })
    analytics.track('Map_Camera_Status', getMapDeviceAnalyticsProperties(camera))
  }
  const current = measuredBy(camera) ?? forecastOf(data)
  const degrees = formatTemperature(current?.degrees, unit)
  const wind = formatMeasurementOrDash(new WindFormatter(unit, current?.windUnit), current?.wind)
  const summary = current ? `${degrees}, ${wind}` : ''
  return (
    <button
      type="button"
      className={`${styles.ofDevice} ${text.bodyMedium}`}
      onClick={() => void open()}
      {...getTestIdAttributes('cameraMap_card_weather', { value: name, label: texts.weatherOf(name, summary) })}
    >
      <Icon of={current?.icon ?? Na} size={20} />
      {current ? (
        <>
          {degrees}
          <WindArrow from={current.from} speed={current.wind} size={16} />
          {wind}
        </>
      ) : (
        texts.weather
      )}
    </button>
  )
}

/** Recent readings of a weather station, which are more accurate than a forecast. */
function measuredBy({ model, weatherData }: AppCameraModel) {
  if (deviceTypeOf(model) !== 'weatherStation' || weatherData?.temperature === undefined) return undefined
  const { temperature: degrees, windDirection: from, avgWindSpeed: wind } = weatherData
  const { lastSyncTimestamp } = weatherData
  if (
    lastSyncTimestamp === undefined ||
    getMillisecondsSince(convertTimestampToMs(lastSyncTimestamp)) > maxReadingAgeMs
  )
    return undefined
  return { icon: getWeatherStationIcon(weatherData), degrees, from, wind, windUnit: 'metric' } as const
}

function forecastOf(weather: WeatherDataContainer | undefined) {
  const current = weather && getCurrentWeatherOrForecast(weather)
  if (!current) return undefined
  const isNight = isBetweenSunsetAndSunrise(Date.now(), weather.current.sunmoon)
  const { icon, tempF: degrees, windDirDeg: from, windSpeedMI: wind } = current
  return { icon: getWeatherIcon(icon, isNight), degrees, from, wind, windUnit: 'imperial' } as const
}
