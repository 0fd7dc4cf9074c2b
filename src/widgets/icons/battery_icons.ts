import type { BatteryLevel } from '../../models/camera/device_status'
import { Battery5, Battery25, Battery55, Battery75, Battery100, BatteryNo } from './assets/status'
import type { IconShape } from './icon'

/** The devices report steps; each is drawn as the most that it can stand for. */
export const batteryIcons: Readonly<Record<BatteryLevel, IconShape>> = {
  level75: Battery100,
  level55: Battery75,
  level45: Battery55,
  level25: Battery25,
  level15: Battery5,
  level5: Battery5,
  unknown: BatteryNo,
}

/** Somebody should charge or change it. */
export const isBatteryLow = (level: BatteryLevel): boolean => level === 'level15' || level === 'level5'
