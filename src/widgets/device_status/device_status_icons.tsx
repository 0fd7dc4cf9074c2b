import type { ReactNode } from 'react'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { BatteryLevel, SignalStrength } from '../../models/camera/device_status'
import type { ChangedEvent } from '../../models/camera/device_status_changes'
import { isHopperEmpty } from '../../models/camera/feeder_request_rules'
import { Hopper5, HopperPending } from '../icons/assets/status'
import { getBatteryIconAndText } from '../icons/battery_status'
import { Icon } from '../icons/icon'
import styles from './device_status_icons.module.css'
import { deviceStatusTexts as texts } from './device_status_texts'
import { getHopperIconAndText } from './hopper_level'

interface DeviceStatusIconFrameProps {
  readonly mark: { 'data-testid'?: string; 'aria-label'?: string }
  readonly state?: string | undefined
  readonly children: ReactNode
}

/** Icon for one status of a device, optionally with a value. */
export function DeviceStatusIconFrame({ mark, state, children }: DeviceStatusIconFrameProps) {
  return (
    <span className={styles.sign} data-state={state} role="img" {...mark}>
      {children}
    </span>
  )
}

interface DeviceStatusIconProps {
  readonly camera: AppCameraModel
  /**
   * Events that the device has reported. For example, after a `lowBattery` event, the battery icon shows a low
   * battery, whatever the stored battery level is.
   */
  readonly events?: readonly ChangedEvent[]
}

const signals = {
  excellent: { bars: 4, value: 'Excellent', text: texts.signal.excellent },
  good: { bars: 3, value: 'Good', text: texts.signal.good },
  fair: { bars: 2, value: 'Fair', text: texts.signal.fair },
  poor: { bars: 1, value: 'Poor', text: texts.signal.poor },
  notAvailable: { bars: 0, value: 'No Signal', text: texts.signal.none },
  unknown: { bars: 0, value: 'No Signal', text: texts.signal.none },
} as const satisfies Record<SignalStrength, { bars: number; value: string; text: string }>

const bars = [1, 2, 3, 4].map(bar => `M${bar * 4.5 - 2.5} 16v${-bar * 3.2}h3V16z`)

export function SignalStrengthIcon({ camera: { name, signal } }: Pick<DeviceStatusIconProps, 'camera'>) {
  const { bars: filled, value, text } = signals[signal]
  const mark = getTestIdAttributes('deviceList_signal', { device: name, value, label: text })
  return (
    <DeviceStatusIconFrame mark={mark} state={filled === 0 ? 'low' : undefined}>
      <svg viewBox="0 0 20 20" width="20" height="20" fill="currentColor" aria-hidden="true">
        <path d={bars.slice(0, filled).join('')} />
        <path d={bars.slice(filled).join('')} opacity={filled === 0 ? 0.5 : 0.3} />
        {filled === 0 && <path d="M3 3l5 5m0-5l-5 5" stroke="currentColor" strokeWidth="2" strokeLinecap="round" />}
      </svg>
    </DeviceStatusIconFrame>
  )
}

export function MainBatteryIcon({ camera: { name, battery }, events }: DeviceStatusIconProps) {
  const { icon, isLow, text } = getBatteryIconAndText(battery, events?.includes('lowBattery'))
  const mark = getTestIdAttributes('deviceList_main_battery', {
    device: name,
    value: levelMark(battery),
    label: texts.battery(text),
  })
  return (
    <DeviceStatusIconFrame mark={mark} state={isLow ? 'low' : undefined}>
      <Icon of={icon} size={20} />
    </DeviceStatusIconFrame>
  )
}

export function FeedSensorBatteryIcon({ camera: { name, feederBattery }, events }: DeviceStatusIconProps) {
  const { icon, isLow, text } = getBatteryIconAndText(feederBattery, events?.includes('feederLowMeterBattery'))
  const value = feederBattery ? levelMark(feederBattery) : 'Pending'
  return (
    <DeviceStatusIconFrame
      mark={getTestIdAttributes('deviceList_battery', { device: name, value, label: texts.meterBattery(text) })}
      state={isLow ? 'low' : feederBattery ? undefined : 'unknown'}
    >
      <Icon of={icon} size={20} className={styles.upright} />
    </DeviceStatusIconFrame>
  )
}

/** Battery level for end-to-end tests. */
const levelMark = (level: BatteryLevel) => (level === 'unknown' ? 'No Battery' : getBatteryIconAndText(level).text)

export function HopperLevelIcon({ camera, events = [] }: DeviceStatusIconProps) {
  const level = getHopperIconAndText(camera.feedLevel)
  const text = level ? texts.hopper(level.value) : texts.hopperUnknown
  const isEmpty = isHopperEmpty(camera, events)
  return (
    <DeviceStatusIconFrame
      mark={getTestIdAttributes('deviceList_fill_level', {
        device: camera.name,
        value: level?.value ?? 'Pending',
        label: text,
      })}
      state={isEmpty || level?.isLow ? 'low' : level ? undefined : 'unknown'}
    >
      <Icon of={level?.icon ?? (isEmpty ? Hopper5 : HopperPending)} size={20} />
      {level?.value}
    </DeviceStatusIconFrame>
  )
}
