import type { AppCameraModel } from './app_camera_model'
import type { BatteryLevel, ExternalBatteryLevel } from './device_status'

// All that is known of batteries. A device reports steps, and by an event of its own that its battery is low; then that
// counts, whatever step it names.

type Powered = Pick<AppCameraModel, 'battery' | 'externalBatteryLevel'>

/** The most that a step can stand for. */
export const batteryPercent: Readonly<Record<BatteryLevel, number | undefined>> = {
  level75: 100,
  level55: 75,
  level45: 55,
  level25: 25,
  level15: 5,
  level5: 5,
  unknown: undefined,
}

/** Somebody should charge or change it. */
export const isBatteryLow = (level: BatteryLevel): boolean => level === 'level15' || level === 'level5'

const enoughForUpdate: readonly BatteryLevel[] = ['level45', 'level55', 'level75']
const enoughOutsideForUpdate: readonly (ExternalBatteryLevel | undefined)[] = ['bar3', 'bar4']

/** New firmware must not break off halfway: the device would be lost. */
export const hasBatteryForUpdate = ({ battery, externalBatteryLevel }: Powered): boolean =>
  enoughForUpdate.includes(battery) || enoughOutsideForUpdate.includes(externalBatteryLevel)

const enoughOutsideForLiveView: readonly (ExternalBatteryLevel | undefined)[] = ['bar2', 'bar3', 'bar4']

export const hasBatteryForLiveView = ({ battery, externalBatteryLevel }: Powered): boolean =>
  (battery !== 'unknown' && !isBatteryLow(battery)) || enoughOutsideForLiveView.includes(externalBatteryLevel)
