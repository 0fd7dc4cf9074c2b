import { useServerData } from '../../../cloud/use_server_data'
import type { ServerData } from '../../../kernel/server_data'
import type { MarkerWeatherInfoModel } from '../../../models/weather/marker_weather_info_model'
import text from '../../../theme/text.module.css'
import { CommonErrorWidget } from '../../../widgets/states/loadable_view'
import { Spinner } from '../../../widgets/touch/spinner'
import { weatherTexts } from '../../../widgets/weather/weather_texts'
import { WeatherConditions } from '../weather/weather_conditions'
import styles from './object_sheet.module.css'
import { mapObjectTexts as texts } from './objects_texts'

interface MarkerWeatherProps {
  readonly weather: MarkerWeatherInfoModel
  readonly observedAt: string | undefined
}

/** The weather at the time of an observation. It's saved with the marker and can't be edited. */
export function MarkerWeather(props: MarkerWeatherProps) {
  return (
    <section className={styles.section}>
      <h3 className={text.titleMedium} data-testid="non_editable_conditions_title">
        {texts.conditions}
      </h3>
      <div className={styles.bleed}>
        <WeatherConditions {...props} />
      </div>
    </section>
  )
}

interface MarkerFormWeatherSectionProps {
  readonly weather: MarkerWeatherInfoModel | undefined
  readonly observedAt: string
  /** Loads `weather`. */
  readonly request: ServerData<void>
}

/** Weather section of a marker's form. */
export function MarkerFormWeatherSection({ weather, observedAt, request }: MarkerFormWeatherSectionProps) {
  const { status } = useServerData(request)
  if (status === 'loading') return <Spinner />
  if (weather) return <MarkerWeather weather={weather} observedAt={observedAt} />
  if (status === 'ready') return null
  return <CommonErrorWidget failed={weatherTexts.weatherError} onRetry={() => void request.reload()} />
}
