import { useServerData } from '../../../cloud/use_server_data'
import type { DialogProps } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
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
  readonly point: LocationCoordinates
  /** Name of the place. By default, the name from the weather service. */
  readonly name?: string
  readonly onReload?: () => void
}

/** Sheet with all weather data of a place. */
export default function WeatherSheet({ argument: { point, name, onReload }, close }: DialogProps<WeatherOf>) {
  const { data } = useServerData(useDependency(WeatherUseCase).of(point))
  return (
    <FlexibleBottomSheet
      label={texts.weather}
      header={isFullScreen => (
        <DraggableSheetHeader isFullScreen={isFullScreen}>
          <h2 className={`${text.titleLarge} ${styles.title}`}>
            {name ?? formatWeatherLocationName(data?.current.location) ?? texts.weather}
          </h2>
        </DraggableSheetHeader>
      )}
      pages={[
        {
          content: () => <LocationWeatherDetails point={point} onReload={onReload} />,
        },
      ]}
      onClosed={close}
    />
  )
}
