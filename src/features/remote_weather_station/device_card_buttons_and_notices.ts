import type { DeviceCardButtonOrNotice } from '../../domain/home/device_card_button_or_notice'
import { Router } from '../../kernel/router'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { weatherStationReadingTexts } from '../../widgets/remote_weather_station/weather_station_reading_texts'
import { weatherStationDetailsRoute } from './remote_weather_station_routes'

export const deviceCardButtonsAndNotices: readonly DeviceCardButtonOrNotice[] = [
  {
    place: 'tap',
    key: 'readings',
    isShown: ({ model }) => deviceTypeOf(model) === 'weatherStation',
    label: weatherStationReadingTexts.openDetails,
    open: (get, station) => void get(Router).push(weatherStationDetailsRoute, station),
  },
]
