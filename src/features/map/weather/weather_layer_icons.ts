import { FlameKindling } from 'lucide-react'
import { Drought, Fire, Radar, Snow, Temperature } from '../../../widgets/icons/assets/map'
import { Rain } from '../../../widgets/icons/assets/weather'
import type { IconComponent } from '../../../widgets/icons/icon'
import type { MapWeatherType } from '../map_layers'

export const weatherLayerIcons: Readonly<Record<MapWeatherType, IconComponent>> = {
  temperature: Temperature,
  precipitation: Rain,
  drought: Drought,
  snow: Snow,
  fire: Fire,
  radar: Radar,
  outlook: FlameKindling,
}
