import type { ReactNode } from 'react'
import { marked } from '../../kernel/labels'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../models/camera/changed_event'
import type { BatteryLevel, SignalStrength } from '../../models/camera/device_status'
import { Hopper5, HopperPending } from '../icons/assets/status'
import { batterySign } from '../icons/battery_sign'
import { Icon } from '../icons/icon'
import styles from './device_signs.module.css'
import { deviceSignsTexts as texts } from './device_signs_texts'
import { hopperLevel } from './hopper_level'

interface SignProps {
  readonly mark: { 'data-testid'?: string; 'aria-label'?: string }
  readonly state?: string | undefined
  readonly children: ReactNode
}

/** Icon for one status of a device, optionally with a value. */
export function Sign({ mark, state, children }: SignProps) {
  return (
    <span className={styles.sign} data-state={state} role="img" {...mark}>
      {children}
    </span>
  )
}

interface DeviceProps {
  readonly camera: AppCameraModel
  /** Events that the device has reported. They override its levels. */
  readonly events?: readonly ChangedEvent[]
}

const signals = {
  excellent: { bars: 4, value: 'Excellent', says: texts.signal.excellent },
  good: { bars: 3, value: 'Good', says: texts.signal.good },
  fair: { bars: 2, value: 'Fair', says: texts.signal.fair },
  poor: { bars: 1, value: 'Poor', says: texts.signal.poor },
  notAvailable: { bars: 0, value: 'No Signal', says: texts.signal.none },
  unknown: { bars: 0, value: 'No Signal', says: texts.signal.none },
} as const satisfies Record<SignalStrength, { bars: number; value: string; says: string }>

const bars = [1, 2, 3, 4].map(bar => `M${bar * 4.5 - 2.5} 16v${-bar * 3.2}h3V16z`)

export function SignalSign({ camera: { name, signal } }: Pick<DeviceProps, 'camera'>) {
  const { bars: filled, value, says } = signals[signal]
  const mark = marked('deviceList_signal', { device: name, value, says })
  return (
    <Sign mark={mark} state={filled === 0 ? 'low' : undefined}>
      <svg viewBox="0 0 20 20" width="20" height="20" fill="currentColor" aria-hidden="true">
        <path d={bars.slice(0, filled).join('')} />
        <path d={bars.slice(filled).join('')} opacity={filled === 0 ? 0.5 : 0.3} />
        {filled === 0 && <path d="M3 3l5 5m0-5l-5 5" stroke="currentColor" strokeWidth="2" strokeLinecap="round" />}
      </svg>
    </Sign>
  )
}

export function MainBatterySign({ camera: { name, battery }, events }: DeviceProps) {
  const { icon, isLow, says } = batterySign(battery, events?.includes('lowBattery'))
  const mark = marked('deviceList_main_battery', { device: name, value: levelMark(battery), says: texts.battery(says) })
  return (
    <Sign mark={mark} state={isLow ? 'low' : undefined}>
      <Icon of={icon} size={20} />
    </Sign>
  )
}

export function FeedSensorBatterySign({ camera: { name, feederBattery }, events }: DeviceProps) {
  const { icon, isLow, says } = batterySign(feederBattery, events?.includes('feederLowMeterBattery'))
  const value = feederBattery ? levelMark(feederBattery) : 'Pending'
  return (
    <Sign
      mark={marked('deviceList_battery', { device: name, value, says: texts.meterBattery(says) })}
      state={isLow ? 'low' : feederBattery ? undefined : 'unknown'}
    >
      <Icon of={icon} size={20} className={styles.lying} />
    </Sign>
  )
}

/** Battery level for end-to-end tests. */
const levelMark = (level: BatteryLevel) => (level === 'unknown' ? 'No Battery' : batterySign(level).says)

export function HopperSign({ camera: { name, feedLevel }, events }: DeviceProps) {
  const level = hopperLevel(feedLevel)
  const says = level ? texts.hopper(level.value) : texts.hopperUnknown
  const isEmpty = events?.includes('emptyFeedLevel')
  return (
    <Sign
      mark={marked('deviceList_fill_level', { device: name, value: level?.value ?? 'Pending', says })}
      state={isEmpty || level?.isLow ? 'low' : level ? undefined : 'unknown'}
    >
      <Icon of={isEmpty ? Hopper5 : (level?.icon ?? HopperPending)} size={20} />
      {level?.value}
    </Sign>
  )
}
