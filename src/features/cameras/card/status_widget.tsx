import type { ReactNode } from 'react'
import { Gatekeeper } from '../../../diagnostics/gatekeeper'
import { marked } from '../../../kernel/labels'
import { useInstance } from '../../../kernel/page_context'
import { hasPermission } from '../../../models/camera/access_rights'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../../models/camera/changed_event'
import { deviceTypeOf, firmwareDetects, hasDetection, hasInternalStorage } from '../../../models/camera/device_kind'
import type { BatteryLevel } from '../../../models/camera/device_status'
import { SystemUpgrade } from '../../../widgets/icons/assets/common'
import { Aux100, AuxPending, Hopper5, HopperPending } from '../../../widgets/icons/assets/status'
import { batterySign } from '../../../widgets/icons/battery_sign'
import { Icon } from '../../../widgets/icons/icon'
import { camerasTexts as texts } from '../cameras_texts'
import { externalBatteries, hopperLevel, signals, storageLevel } from './device_condition'
import styles from './status_widget.module.css'

/** How a device is doing, in a row of small signs: signal and batteries, then its feed or its storage. */
export function StatusWidget({ camera, events = [] }: DeviceProps) {
  const type = deviceTypeOf(camera.model)
  // Signs that nobody has reported would be wrong ones.
  if (camera.statusIs !== 'known') return <span className={styles.row} />
  return (
    <span className={styles.row}>
      <Signal camera={camera} />
      <MainBattery camera={camera} events={events} />
      {type === 'feeder' && <FeedSensorBattery camera={camera} events={events} />}
      {type === 'feeder' && <Hopper camera={camera} events={events} />}
      {type === 'camera' && <ExternalBattery camera={camera} />}
      {type === 'camera' && <Storage camera={camera} events={events} />}
      {hasDetection(camera.model) && <AiSign camera={camera} events={events} />}
      {events.includes('newFW') && hasPermission(camera, 'viewStatus') && <NewFirmware camera={camera} />}
    </span>
  )
}

interface DeviceProps {
  readonly camera: AppCameraModel
  /** What the device reports beside its levels. */
  readonly events?: readonly ChangedEvent[]
}

interface SignProps {
  readonly mark: { 'data-testid'?: string; 'aria-label'?: string }
  readonly state?: string | undefined
  readonly children: ReactNode
}

function Sign({ mark, state, children }: SignProps) {
  return (
    <span className={styles.sign} data-state={state} role="img" {...mark}>
      {children}
    </span>
  )
}

const bars = [1, 2, 3, 4].map(bar => `M${bar * 4.5 - 2.5} 16v${-bar * 3.2}h3V16z`)

function Signal({ camera }: { camera: AppCameraModel }) {
  const { bars: filled, value, says } = signals[camera.signal]
  const mark = marked('deviceList_signal', { device: camera.name, value, says })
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

function MainBattery({ camera, events }: DeviceProps) {
  const { icon, isLow, says } = batterySign(camera.battery, events?.includes('lowBattery'))
  const value = levelMark(camera.battery)
  return (
    <Sign
      mark={marked('deviceList_main_battery', { device: camera.name, value, says: texts.battery(says) })}
      state={isLow ? 'low' : undefined}
    >
      <Icon of={icon} size={20} />
    </Sign>
  )
}

function FeedSensorBattery({ camera, events }: DeviceProps) {
  const { name, feederBattery } = camera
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

/** What tests compare: the step that the device has named. */
const levelMark = (level: BatteryLevel) => (level === 'unknown' ? 'No Battery' : batterySign(level).says)

function ExternalBattery({ camera }: { camera: AppCameraModel }) {
  const value = camera.externalBatteryLevel && externalBatteries[camera.externalBatteryLevel]
  const says = value ? texts.externalBattery(value) : texts.externalBatteryPending
  return (
    <Sign mark={{ 'aria-label': says }} state={value ? undefined : 'unknown'}>
      <Icon of={value ? Aux100 : AuxPending} size={20} />
      {value}
    </Sign>
  )
}

function Hopper({ camera, events }: DeviceProps) {
  const level = hopperLevel(camera.feedLevel)
  const says = level ? texts.hopper(level.value) : texts.hopperUnknown
  const isEmpty = events?.includes('emptyFeedLevel')
  return (
    <Sign
      mark={marked('deviceList_fill_level', { device: camera.name, value: level?.value ?? 'Pending', says })}
      state={isEmpty || level?.isLow ? 'low' : level ? undefined : 'unknown'}
    >
      <Icon of={isEmpty ? Hopper5 : (level?.icon ?? HopperPending)} size={20} />
      {level?.value}
    </Sign>
  )
}

function Storage({ camera, events = [] }: DeviceProps) {
  const { value, icon, state } = storageLevel(camera.sdCardFreeSpace, events)
  return (
    <Sign mark={{ 'aria-label': storageWords(camera, events) }} state={state === 'full' ? 'low' : state}>
      <Icon of={icon} size={20} />
      {value}
    </Sign>
  )
}

function storageWords({ model, sdCardFreeSpace }: AppCameraModel, events: readonly ChangedEvent[]): string {
  if (events.includes('sdFormat')) return texts.storageErase
  if (events.includes('dvrMode')) return texts.storageDvr
  if (sdCardFreeSpace === undefined) return texts.storageUnknown
  const says = hasInternalStorage(model) ? texts.storage : texts.memoryCard
  return says(`${100 - sdCardFreeSpace}%`)
}

function NewFirmware({ camera }: DeviceProps) {
  return (
    <Sign mark={marked('deviceList_new_firmware', { device: camera.name, says: texts.updateAvailable })}>
      <Icon of={SystemUpgrade} size={20} />
    </Sign>
  )
}

/** Whether the camera tells animals from branches, where it can. */
function AiSign({ camera, events }: DeviceProps) {
  const isShown = useInstance(Gatekeeper).isOn('aiIcon')
  if (!isShown) return null
  const isOn = events?.includes('aiEnabled') && firmwareDetects(camera.model, camera.firmware)
  const { ai, on, off } = texts.aiFeatures
  return (
    <span className={styles.ai} data-on={isOn} role="img" aria-label={isOn ? on : off}>
      {ai}
    </span>
  )
}
