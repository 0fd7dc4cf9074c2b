import { Thermometer } from 'lucide-react'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import type { AppDeviceWeatherModel } from '../../models/camera/device_weather'
import { measurementUnit } from '../../storage/display_preferences'
import { useStoredPreference } from '../../storage/preference_store'
import text from '../../theme/text.module.css'
import { Humidity, Pressure, Rain, Wind } from '../icons/assets/weather'
import { moonIcons } from '../icons/battery_and_moon_icons'
import { Icon } from '../icons/icon'
import { parseMoonPhase } from '../weather/weather_icons'
import styles from './rws_info_widget.module.css'
import { formatWeatherStationReadings } from './weather_station_formats'
import { weatherStationReadingTexts as texts } from './weather_station_reading_texts'

const icons = {
  windSpeed: Wind,
  precipitation: Humidity,
  airPressure: Pressure,
  rainfall: Rain,
  weatherRange: Thermometer,
}

/** The latest readings of a weather station, in two columns. */
export function RwsInfoWidget({ weather }: { readonly weather: AppDeviceWeatherModel }) {
  const [unit] = useStoredPreference(measurementUnit)
  return (
    <dl className={`${styles.readings} ${text.bodyMedium}`}>
      {formatWeatherStationReadings(weather, unit).map(({ key, value }) => (
        <div key={key} {...getTestIdAttributes(`rws_${key}`)}>
          <dt>
            <span role="img" aria-label={texts[key]}>
              <Icon
                of={key === 'moonPhase' ? moonIcons[parseMoonPhase(weather.moonPhase) ?? 'newMoon'] : icons[key]}
                size={20}
              />
            </span>
          </dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  )
}
