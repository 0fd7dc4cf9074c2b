import type { DeviceType } from '../../models/camera/device_kind'
import { Feeder, TrailCamera, WeatherStation } from '../../widgets/icons/device_icons'
import type { IconComponent } from '../../widgets/icons/icon'

export const deviceIcons: Readonly<Record<DeviceType, IconComponent>> = {
  camera: TrailCamera,
  feeder: Feeder,
  weatherStation: WeatherStation,
}
