import { Thermometer } from 'lucide-react'
import { testAttributes } from '../../kernel/test_attributes'
import type { AppDeviceWeatherModel } from '../../models/camera/device_weather'
import { useChoice } from '../../storage/choices'
import { measurementUnit } from '../../storage/view_choices'
import text from '../../theme/text.module.css'
import { Humidity, Pressure, Rain, Wind } from '../icons/assets/weather'
import { moonIcons } from '../icons/battery_and_moon_icons'
import { Icon } from '../icons/icon'
import styles from './rws_info_widget.module.css'
import { stationReadingsOf } from './station_formats'
import { stationTexts as texts } from './station_texts'
import { moonPhaseOf } from './weather_icons'

const icons = {
  windSpeed: Wind,
  precipitation: Humidity,
  airPressure: Pressure,
  rainfall: Rain,
  weatherRange: Thermometer,
}

/** The latest readings of a weather station, in two columns. */
export function RwsInfoWidget({ weather }: { readonly weather: AppDeviceWeatherModel }) {
  const [unit] = useChoice(measurementUnit)
  return (
    <dl className={`${styles.readings} ${text.bodyMedium}`}>
      {stationReadingsOf(weather, unit).map(({ key, value }) => (
        <div key={key} {...testAttributes(`rws_${key}`)}>
          <dt>
            <span role="img" aria-label={texts[key]}>
              <Icon
                of={key === 'moonPhase' ? moonIcons[moonPhaseOf(weather.moonPhase) ?? 'newMoon'] : icons[key]}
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
