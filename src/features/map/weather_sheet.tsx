import { WeatherUseCase } from '../../domain/weather/weather_use_case'
import type { DialogProps } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { loading, useValue } from '../../kernel/state'
import type { LocationCoordinates } from '../../models/location_coordinates'
import text from '../../theme/text.module.css'
import { FlexibleBottomSheet } from '../../widgets/frames/flexible_bottom_sheet'
import { SheetHeader } from '../../widgets/frames/sheet_header'
import { LoadableView } from '../../widgets/states/loadable_view'
import { ThreeBlockLoadingWidget } from '../../widgets/states/skeletons'
import { placeNameOf } from '../../widgets/weather/weather_formats'
import { WeatherPanel } from '../../widgets/weather/weather_panel'
import { weatherTexts as texts } from '../../widgets/weather/weather_texts'
import styles from './map_weather.module.css'

interface WeatherOf {
  /** What the weather use case calls the place. */
  readonly key: string
  readonly point: LocationCoordinates
  /** What people call it; otherwise the gateway's name counts. */
  readonly name?: string
}

/** All of the weather at one place. */
export default function WeatherSheet({ argument: { key, point, name }, close }: DialogProps<WeatherOf>) {
  const weather = useInstance(WeatherUseCase)
  const known = useValue(weather.weatherByKey, byKey => byKey.get(key)) ?? loading()
  return (
    <FlexibleBottomSheet
      label={texts.weather}
      header={isFullScreen => (
        <SheetHeader isFullScreen={isFullScreen}>
          <h2 className={`${text.titleLarge} ${styles.title}`}>
            {name ?? placeNameOf(known.data?.current.location) ?? texts.weather}
          </h2>
        </SheetHeader>
      )}
      pages={[
        {
          content: () => (
            <LoadableView
              value={known}
              skeleton={<ThreeBlockLoadingWidget />}
              failed={texts.weatherError}
              onRetry={() => void weather.loadWeatherFor(key, point)}
            >
              {data => <WeatherPanel weather={data} />}
            </LoadableView>
          ),
        },
      ]}
      onClosed={close}
    />
  )
}
