import type { DialogProps } from '../../../kernel/feedback'
import { useInstance } from '../../../kernel/page_context'
import { useValue } from '../../../kernel/state'
import type { LocationCoordinates } from '../../../models/location_coordinates'
import text from '../../../theme/text.module.css'
import { FlexibleBottomSheet } from '../../../widgets/frames/flexible_bottom_sheet'
import { SheetHeader } from '../../../widgets/frames/sheet_header'
import { placeNameOf } from '../../../widgets/weather/weather_formats'
import { weatherTexts as texts } from '../../../widgets/weather/weather_texts'
import { WeatherUseCase } from './data/weather_use_case'
import styles from './map_weather.module.css'
import { PlaceWeather } from './place_weather'

interface WeatherOf {
  /** What the weather use case calls the place. */
  readonly key: string
  readonly point: LocationCoordinates
  /** What people call it; otherwise the gateway's name counts. */
  readonly name?: string
  /** Somebody has asked for it anew. */
  readonly onReload?: () => void
}

/** All of the weather at one place. */
export default function WeatherSheet({ argument: { key, point, name, onReload }, close }: DialogProps<WeatherOf>) {
  const weather = useInstance(WeatherUseCase)
  const place = useValue(weather.weatherByKey, byKey => byKey.get(key)?.data?.current.location)
  return (
    <FlexibleBottomSheet
      label={texts.weather}
      header={isFullScreen => (
        <SheetHeader isFullScreen={isFullScreen}>
          <h2 className={`${text.titleLarge} ${styles.title}`}>{name ?? placeNameOf(place) ?? texts.weather}</h2>
        </SheetHeader>
      )}
      pages={[
        {
          content: () => <PlaceWeather id={key} point={point} onReload={onReload} />,
        },
      ]}
      onClosed={close}
    />
  )
}
