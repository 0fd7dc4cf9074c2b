import type { DeviceCardPart } from '../../domain/home/device_card_part'
import { Router } from '../../kernel/router'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { stationTexts } from '../../widgets/weather/station_texts'
import { rwsDetailsRoute } from './weather_station_routes'

export const deviceCardParts: readonly DeviceCardPart[] = [
  {
    place: 'tap',
    key: 'readings',
    isShown: ({ model }) => deviceTypeOf(model) === 'weatherStation',
    label: stationTexts.openDetails,
    open: (get, station) => void get(Router).push(rwsDetailsRoute, station),
  },
]
