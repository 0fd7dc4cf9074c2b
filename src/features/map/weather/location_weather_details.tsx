import { useServerData } from '../../../cloud/use_server_data'
import { useDependency } from '../../../kernel/page_context'
import type { LocationCoordinates } from '../../../models/location_coordinates'
import { LoadableView } from '../../../widgets/states/loadable_view'
import { PhotoAndTextSkeleton } from '../../../widgets/states/skeletons'
import { weatherTexts as texts } from '../../../widgets/weather/weather_texts'
import { WeatherUseCase } from './data/weather_use_case'
import { WeatherPanel } from './weather_panel'

interface LocationWeatherDetailsProps {
  readonly point: LocationCoordinates
  readonly onReload?: (() => void) | undefined
}

/** All weather data of a place. */
export function LocationWeatherDetails({ point, onReload }: LocationWeatherDetailsProps) {
  const data = useDependency(WeatherUseCase).of(point)
  const weather = useServerData(data)
  const reload = () => {
    onReload?.()
    void data.reload()
  }
  return (
    <LoadableView value={weather} skeleton={<PhotoAndTextSkeleton />} failed={texts.weatherError} onRetry={reload}>
      {loaded => <WeatherPanel weather={loaded} />}
    </LoadableView>
  )
}
