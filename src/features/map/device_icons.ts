/*
 * Maps each device type to its icon. The Record type makes a new device type without an icon a
 * type error.
 */
import type { DeviceType } from '../../models/camera/device_kind'
import { FeederIcon, TrailCameraIcon, WeatherStationIcon } from '../../widgets/icons/device_icons'
import type { IconComponent } from '../../widgets/icons/icon'

export const deviceIcons: Readonly<Record<DeviceType, IconComponent>> = {
  camera: TrailCameraIcon,
  feeder: FeederIcon,
  weatherStation: WeatherStationIcon,
}
