import { Battery, BatteryExclamationPoint } from 'lucide-react'
import { hasPermission } from '../../models/camera/access_rights'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../models/camera/changed_event'
import type { BatteryLevel, ExternalBatteryLevel, SignalStrength } from '../../models/camera/device_status'
import { formatRegionalDate } from '../../utils/date_formats'
import { unixMs } from '../../utils/unix_time'
import { Battery25, Battery50, Battery75, Battery100 } from '../../widgets/icons/drawn_icons'
import type { IconShape } from '../../widgets/icons/icon'
import { camerasTexts as texts } from './cameras_texts'

// What a card says of a device's condition: pure functions from its record to words and icons.

export interface Indicator {
  /** What tests compare, and the level as people read it. */
  readonly value: string
  readonly icon: IconShape
  /** Something that the user should do about. */
  readonly isLow?: boolean
}

export const signals = {
  excellent: { bars: 4, value: 'Excellent', says: texts.signal.excellent },
  good: { bars: 3, value: 'Good', says: texts.signal.good },
  fair: { bars: 2, value: 'Fair', says: texts.signal.fair },
  poor: { bars: 1, value: 'Poor', says: texts.signal.poor },
  notAvailable: { bars: 0, value: 'No Signal', says: texts.signal.none },
  unknown: { bars: 0, value: 'No Signal', says: texts.signal.none },
} as const satisfies Record<SignalStrength, { bars: number; value: string; says: string }>

/** The devices report steps; each is shown as the most that it can stand for. */
export const batteries: Readonly<Record<BatteryLevel, Indicator>> = {
  level75: { value: '100%', icon: Battery100 },
  level55: { value: '75%', icon: Battery75 },
  level45: { value: '55%', icon: Battery50 },
  level25: { value: '25%', icon: Battery25 },
  level15: { value: '5%', icon: BatteryExclamationPoint, isLow: true },
  level5: { value: '5%', icon: BatteryExclamationPoint, isLow: true },
  unknown: { value: 'No Battery', icon: Battery },
}

/** A device without an external battery reports none, or a reserved word. */
export const externalBatteries: Readonly<Partial<Record<ExternalBatteryLevel, string>>> = {
  bar0: '0%',
  bar1: '25%',
  bar2: '50%',
  bar3: '75%',
  bar4: '100%',
}

const hopperSteps = [5, 10, 20, 40, 60, 80]

export function hopperLevel(feedLevel: number | undefined): string | undefined {
  if (feedLevel === undefined) return undefined
  return `${hopperSteps.find(step => feedLevel <= step) ?? 100}%`
}

interface StorageLevel {
  readonly value: string
  readonly state: 'usual' | 'full' | 'unknown'
}

/** What the device itself reports of its storage goes before the figure. */
export function storageLevel(freeSpace: number | undefined, events: readonly ChangedEvent[] = []): StorageLevel {
  if (events.includes('sdFormat')) return { value: texts.camerasSdStatus.erase, state: 'full' }
  if (events.includes('dvrMode')) return { value: texts.camerasSdStatus.dvr, state: 'usual' }
  if (freeSpace === undefined) return { value: '0%', state: 'unknown' }
  const used = 100 - freeSpace
  return used > 99 ? { value: texts.camerasSdStatus.full, state: 'full' } : { value: `${used}%`, state: 'usual' }
}

export interface Notice {
  readonly text: string
  /** `problem` when the device does nothing until somebody acts. */
  readonly tone: 'problem' | 'calm'
}

/** The first thing that keeps the device from doing its work. */
export function noticeOf(camera: AppCameraModel): Notice | undefined {
  const { activationState, simState, isLimitReached, hasSubscription, subscription } = camera
  if (activationState === 'timeoutOnboarding') return { text: texts.onboardTimeout, tone: 'problem' }
  if (simState === 'activationFailed') return { text: texts.simActivationFailed, tone: 'problem' }
  if (activationState !== 'active' && simState !== 'deactivated') return { text: texts.onboarding, tone: 'calm' }
  if (simState === 'activation') return { text: texts.simActivation, tone: 'calm' }
  if (simState !== 'activated') return { text: texts.onboardSimDeactivated, tone: 'problem' }
  // Who doesn't see the plan of a shared device can't tell that it has none.
  if (camera.isPlanKnown && hasPermission(camera, 'viewSubscription')) {
    if (!hasSubscription) return { text: texts.noPlan, tone: 'problem' }
    if (subscription?.subscriptionStatus === 'activeNotPaid') return { text: texts.notPaid, tone: 'problem' }
  }
  return isLimitReached ? { text: texts.camerasLimitReached, tone: 'problem' } : undefined
}

const minuteMs = 60_000
const hourMs = 60 * minuteMs
const dayMs = 24 * hourMs

export function lastSyncText(timestamp: number | undefined, now = Date.now()): string {
  if (timestamp === undefined || timestamp <= 0) return texts.neverSynced
  const ago = now - unixMs(timestamp)
  if (ago < minuteMs) return texts.syncedNow
  if (ago < hourMs) return texts.syncedMinutes(Math.floor(ago / minuteMs))
  if (ago < dayMs) return texts.syncedHours(Math.floor(ago / hourMs))
  const days = Math.floor(ago / dayMs)
  return days < 60 ? texts.syncedDays(days) : texts.syncedOn(formatRegionalDate(unixMs(timestamp), '/', 'number'))
}
