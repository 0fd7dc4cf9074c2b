import type { DialogProps } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import type { LocationCoordinates } from '../../../models/location_coordinates'
import text from '../../../theme/text.module.css'
import { DraggableSheetHeader } from '../../../widgets/frames/draggable_sheet_header'
import { FlexibleBottomSheet } from '../../../widgets/frames/flexible_bottom_sheet'
import { formatWeatherLocationName } from '../../../widgets/weather/weather_formats'
import { weatherTexts as texts } from '../../../widgets/weather/weather_texts'
import { WeatherUseCase } from './data/weather_use_case'
import { LocationWeatherDetails } from './location_weather_details'
import styles from './map_weather.module.css'

interface WeatherOf {
  /** Key of the place's weather in `WeatherUseCase.weatherByKey`. */
  readonly key: string
  readonly point: LocationCoordinates
  /** Name of the place. By default, the name from the weather service. */
  readonly name?: string
  readonly onReload?: () => void
}

/** Sheet with all weather data of a place. */
export default function WeatherSheet({ argument: { key, point, name, onReload }, close }: DialogProps<WeatherOf>) {
  const weather = useDependency(WeatherUseCase)
  const place = useObservableValue(weather.weatherByKey, byKey => byKey.get(key)?.data?.current.location)
  return (
    <FlexibleBottomSheet
      label={texts.weather}
      header={isFullScreen => (
        <DraggableSheetHeader isFullScreen={isFullScreen}>
          <h2 className={`${text.titleLarge} ${styles.title}`}>
            {name ?? formatWeatherLocationName(place) ?? texts.weather}
          </h2>
        </DraggableSheetHeader>
      )}
      pages={[
        {
          content: () => <LocationWeatherDetails id={key} point={point} onReload={onReload} />,
        },
      ]}
      onClosed={close}
    />
  )
}
