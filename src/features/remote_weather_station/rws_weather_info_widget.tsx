import { getCurrentDeviceTime } from '../../domain/devices/device_clock'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { maySeeLocation } from '../../models/camera/device_access_rights'
import { hasNoWeatherMeasurements } from '../../models/camera/device_weather'
import { measurementUnit } from '../../storage/display_preferences'
import { useStoredPreference } from '../../storage/preference_store'
import text from '../../theme/text.module.css'
import { formatDateWithMonthName, formatShortTimeOfDay } from '../../utils/date_formats'
import { convertTimestampToMs } from '../../utils/unix_time'
import { RwsIcon } from '../../widgets/icons/assets/weather'
import { Icon } from '../../widgets/icons/icon'
import { RwsInfoWidget } from '../../widgets/remote_weather_station/rws_info_widget'
import { formatWeatherStationTemperature } from '../../widgets/remote_weather_station/weather_station_formats'
import { weatherStationReadingTexts as texts } from '../../widgets/remote_weather_station/weather_station_reading_texts'
import { PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { getWeatherStationIcon } from '../../widgets/weather/weather_icons'
import styles from './rws_weather_info_widget.module.css'

/** Formats a time in the station's time zone, as in the charts. */
function timeOf(station: AppCameraModel, seconds: number): string {
  const localTime = getCurrentDeviceTime(station, convertTimestampToMs(seconds)).toPlainDateTime()
  return `${formatDateWithMonthName(localTime)}, ${formatShortTimeOfDay(localTime)}`
}

/** The latest readings of a weather station, with their time and, if the user may see it, their location. */
export function RwsWeatherInfoWidget({ station }: { readonly station: AppCameraModel }) {
  const [unit] = useStoredPreference(measurementUnit)
  const { weatherData: weather, lat, lon } = station
  if (!weather || hasNoWeatherMeasurements(weather))
    return <PlaceholderWidget image={RwsIcon} title={texts.weatherEmptyState} />
  const { summary, temperature, lastSyncTimestamp } = weather
  return (
    <section className={styles.info}>
      <div className={styles.now}>
        <Icon of={getWeatherStationIcon(weather) ?? RwsIcon} size={64} />
        <span className={text.displayMedium}>{formatWeatherStationTemperature(temperature, unit)}</span>
        <span className={text.bodyLarge}>{summary}</span>
      </div>
      <RwsInfoWidget weather={weather} />
      <p className={text.bodyMedium}>
        {lastSyncTimestamp !== undefined && texts.measured(timeOf(station, lastSyncTimestamp))}
        <br />
        {maySeeLocation(station) && lat !== undefined && lon !== undefined && `${lat.toFixed(4)}, ${lon.toFixed(4)}`}
      </p>
    </section>
  )
}
