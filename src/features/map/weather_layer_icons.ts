import { CloudRain, Flame, FlameKindling, Radar, Snowflake, Thermometer } from 'lucide-react'
import { DryGround } from '../../widgets/icons/drawn_sign_icons'
import type { IconShape } from '../../widgets/icons/icon'
import type { MapWeatherType } from './map_layers'

export const weatherLayerIcons: Readonly<Record<MapWeatherType, IconShape>> = {
  temperature: Thermometer,
  precipitation: CloudRain,
  drought: DryGround,
  snow: Snowflake,
  fire: Flame,
  radar: Radar,
  outlook: FlameKindling,
}
