import { defineTexts } from '../../kernel/texts'
import { batteryPercentByLevel, isBatteryLow } from '../../models/camera/battery'
import type { BatteryLevel } from '../../models/camera/device_status'
import { Battery5, Battery25, Battery55, Battery75, Battery100, BatteryNo } from './assets/status'
import type { IconComponent } from './icon'

const texts = defineTexts({
  level: (percent: number) => `${percent}%`,
  low: 'low',
  unknown: 'unknown',
})

const icons: Readonly<Record<BatteryLevel, IconComponent>> = {
  level75: Battery100,
  level55: Battery75,
  level45: Battery55,
  level25: Battery25,
  level15: Battery5,
  level5: Battery5,
  unknown: BatteryNo,
}

interface BatterySign {
  readonly icon: IconComponent
  readonly isLow: boolean
  /** Level as text, used after the battery's name: "75%", "low", "unknown". */
  readonly text: string
}

/**
 * Icon and text for the level of a battery. `isReportedLow`: whether the device has reported a low battery, which
 * overrides `level`.
 */
export function getBatteryIconAndText(level: BatteryLevel = 'unknown', isReportedLow = false): BatterySign {
  if (isReportedLow) return { icon: Battery5, isLow: true, text: texts.low }
  const percent = batteryPercentByLevel[level]
  const text = percent === undefined ? texts.unknown : texts.level(percent)
  return { icon: icons[level], isLow: isBatteryLow(level), text }
}
