import type { DeviceType } from '../../models/camera/device_kind'
import { Feeder, TrailCamera, WeatherStation } from '../../widgets/icons/device_icons'
import type { IconShape } from '../../widgets/icons/icon'

export const deviceIcons: Readonly<Record<DeviceType, IconShape>> = {
  camera: TrailCamera,
  feeder: Feeder,
  weatherStation: WeatherStation,
}
