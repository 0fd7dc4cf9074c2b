import type { RainQuery, RainStationResponseModel } from '../../../cloud/api_calls/rain_station'
import { useServerData } from '../../../cloud/use_server_data'
import { useDependency } from '../../../kernel/page_context'
import type { MeasurementUnit } from '../../../models/display_options'
import { measurementUnit } from '../../../storage/display_preferences'
import { useStoredPreference } from '../../../storage/preference_store'
import { dateAndMeasurementTexts } from '../../../utils/format_texts'
import {
  Last24Hours,
  Next72Hours,
  RangeFuture,
  RangePast,
  TenYearAverage,
  ThirtyYearAverage,
  YearToDate,
} from '../../../widgets/icons/assets/rain'
import type { IconComponent } from '../../../widgets/icons/icon'
import { LoadableView } from '../../../widgets/states/loadable_view'
import { PhotoAndTextSkeleton } from '../../../widgets/states/skeletons'
import { weatherTexts as texts } from '../../../widgets/weather/weather_texts'
import { WeatherValueTile } from './current_weather'
import { RainfallUseCase } from './data/rainfall_use_case'
import styles from './weather_panel.module.css'

const icons: Readonly<Record<keyof RainStationResponseModel, IconComponent>> = {
  last24h: Last24Hours,
  next72h: Next72Hours,
  yearToDate: YearToDate,
  rangePast: RangePast,
  rangeFuture: RangeFuture,
  tenYearAverage: TenYearAverage,
  thirtyYearAverage: ThirtyYearAverage,
}
const kinds = Object.keys(icons) as (keyof RainStationResponseModel)[]
const millimeters = 25.4

/** Formats rainfall: "1.23″" or "31.34 mm". */
const rainText = (inches: number, unit: MeasurementUnit): string =>
  unit === 'metric'
    ? `${(inches * millimeters).toFixed(2)} ${dateAndMeasurementTexts.mm}`
    : `${inches.toFixed(2)}${dateAndMeasurementTexts.inchSymbol}`

/** The rainfall at a place: past, forecast, and the average for the chosen days. */
export function RainStationInfoWidget(query: RainQuery) {
  const data = useDependency(RainfallUseCase).rainfall.of(query)
  const rainfall = useServerData(data)
  const [unit] = useStoredPreference(measurementUnit)
  return (
    <section className={styles.section}>
      <LoadableView
        value={rainfall}
        skeleton={<PhotoAndTextSkeleton />}
        failed={texts.rainError}
        onRetry={() => void data.reload()}
      >
        {amounts => (
          <dl className={styles.tiles}>
            {kinds.map(kind => {
              const inches = amounts[kind]
              const value = inches === undefined ? texts.unknown : rainText(inches, unit)
              return <WeatherValueTile key={kind} icon={icons[kind]} name={texts.rainInfo[kind]} value={value} />
            })}
          </dl>
        )}
      </LoadableView>
    </section>
  )
}
