import type { MarkerWeatherInfo } from '../../../models/map_objects/marker_model'
import { useChoice } from '../../../storage/choices'
import { measurementUnit } from '../../../storage/view_choices'
import text from '../../../theme/text.module.css'
import { formatTimeOfDay } from '../../../utils/date_formats'
import { DistanceMiAndKmFormatter, PressureFormatter, WindFormatter } from '../../../utils/units'
import { Icon } from '../../../widgets/icons/icon'
import { CommonErrorWidget } from '../../../widgets/states/loadable_view'
import { Ring } from '../../../widgets/touch/ring'
import { percentText, temperatureText, written } from '../../../widgets/weather/weather_formats'
import { moonPhaseOf, weatherIconOf } from '../../../widgets/weather/weather_icons'
import { weatherTexts } from '../../../widgets/weather/weather_texts'
import { wallMinute } from './marker_draft'
import { Line } from './object_sheet'
import styles from './object_sheet.module.css'
import { objectsTexts as texts } from './objects_texts'

/** The weather when something was seen. It's part of the marker, and can't be changed. */
export function MarkerWeather({ weather }: { readonly weather: MarkerWeatherInfo }) {
  const [unit] = useChoice(measurementUnit)
  const wind = new WindFormatter(unit)
  const icon = weatherIconOf(weather.icon)
  const phase = moonPhaseOf(weather.moonPhase)
  return (
    <section className={styles.section}>
      <h3 className={text.titleMedium}>{texts.conditions}</h3>
      <Line label={weather.summary ?? ''} value={temperatureText(weather.temperature, unit)}>
        {icon && <Icon of={icon} size={48} />}
      </Line>
      <div className={styles.pair}>
        <Line label={weatherTexts.wind} value={written(wind, weather.wind)} />
        <Line label={texts.gusts} value={written(wind, weather.windGust)} />
        <Line label={weatherTexts.pressure} value={written(new PressureFormatter(unit), weather.pressure)} />
        <Line label={texts.humidity} value={percentText(weather.humidity)} />
        <Line label={texts.visibility} value={written(new DistanceMiAndKmFormatter(unit), weather.visibility)} />
        <Line
          label={phase ? weatherTexts.moonPhase[phase] : texts.moon}
          value={weatherTexts.weatherIllumination(percentText(weather.moonIllumination))}
        />
        <Line label={texts.sun} value={spanOf(weather.sunrise, weather.sunset)} />
        <Line label={texts.moon} value={spanOf(weather.moonrise, weather.moonset)} />
      </div>
    </section>
  )
}

/** By the clock of the place. */
function spanOf(rise: string | undefined, set: string | undefined): string | undefined {
  const [from, to] = [rise, set].map(time => {
    const wall = wallMinute(time)
    return wall && formatTimeOfDay(Temporal.PlainDateTime.from(wall))
  })
  return from && to ? texts.fromTo(from, to) : (from ?? to)
}

interface FormWeatherProps {
  readonly weather: MarkerWeatherInfo | undefined
  readonly state: 'resting' | 'loading' | 'failed'
  readonly onReload: () => void
}

/** While a marker is made, the weather joins it by itself. */
export function FormWeather({ weather, state, onReload }: FormWeatherProps) {
  if (state === 'loading') return <Ring />
  if (weather) return <MarkerWeather weather={weather} />
  return state === 'failed' ? <CommonErrorWidget onReload={onReload} /> : null
}
