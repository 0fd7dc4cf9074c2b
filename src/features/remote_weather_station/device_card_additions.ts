import type { DeviceCardAddition } from '../../domain/home/device_card_addition'
import { Router } from '../../kernel/router'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { weatherStationReadingTexts } from '../../widgets/remote_weather_station/weather_station_reading_texts'
import { weatherStationDetailsRoute } from './remote_weather_station_routes'

export const deviceCardAdditions: readonly DeviceCardAddition[] = [
  {
    place: 'tap',
    key: 'readings',
    isShown: ({ model }) => deviceTypeOf(model) === 'weatherStation',
    label: weatherStationReadingTexts.openDetails,
    open: (get, station) => void get(Router).push(weatherStationDetailsRoute, station),
  },
]
