import type { AppCameraModel } from './app_camera_model'
import type { BatteryLevel, ExternalBatteryLevel } from './device_status'

// Battery levels of devices. A device reports its level in steps. If it also sends a "battery low" event, that takes
// precedence over the level.

type Powered = Pick<AppCameraModel, 'battery' | 'externalBatteryLevel'>

/** The percentage that the app shows for each level. The two lowest levels both show 5%. */
export const batteryPercentByLevel: Readonly<Record<BatteryLevel, number | undefined>> = {
  level75: 100,
  level55: 75,
  level45: 55,
  level25: 25,
  level15: 5,
  level5: 5,
  unknown: undefined,
}

export const isBatteryLow = (level: BatteryLevel): boolean => level === 'level15' || level === 'level5'

const enoughForUpdate: readonly BatteryLevel[] = ['level45', 'level55', 'level75']
const enoughOutsideForUpdate: readonly (ExternalBatteryLevel | undefined)[] = ['bar3', 'bar4']

/** Whether the battery lasts for a firmware update. An interrupted update would make the device unusable. */
export const hasEnoughBatteryForFirmwareUpdate = ({ battery, externalBatteryLevel }: Powered): boolean =>
  enoughForUpdate.includes(battery) || enoughOutsideForUpdate.includes(externalBatteryLevel)

const enoughOutsideForLiveView: readonly (ExternalBatteryLevel | undefined)[] = ['bar2', 'bar3', 'bar4']

export const hasEnoughBatteryForLiveView = ({ battery, externalBatteryLevel }: Powered): boolean =>
  (battery !== 'unknown' && !isBatteryLow(battery)) || enoughOutsideForLiveView.includes(externalBatteryLevel)
