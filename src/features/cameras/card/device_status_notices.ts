import { type AppCameraModel, isOverAnHourOld } from '../../../models/camera/app_camera_model'
import { hasPermission } from '../../../models/camera/device_access_rights'
import type { ExternalBatteryLevel } from '../../../models/camera/device_status'
import type { ChangedEvent } from '../../../models/camera/device_status_changes'
import { hasRunningPlan } from '../../../models/camera/running_plan'
import { formatBillingDate, getBillingDateFromEpochMs } from '../../../utils/billing_dates'
import { fromMillisecondsSinceEpoch, localDateTime } from '../../../utils/camera_time'
import { formatDateWithMonthName } from '../../../utils/date_formats'
import { convertTimestampToMs } from '../../../utils/unix_time'
import { camerasTexts as texts } from '../cameras_texts'

const minuteMs = 60_000
const hourMs = 60 * minuteMs
const dayMs = 24 * hourMs

interface Notice {
  readonly text: string
  /** `problem` if the user has to do something. */
  readonly tone: 'problem' | 'calm'
}

interface NoticeContext {
  readonly events?: readonly ChangedEvent[]
  /** The name of the device that has replaced this one. */
  readonly successor?: string | undefined
}

/** The most important reason why a device doesn't send anything, or will soon stop sending. */
export function getDeviceStatusNotice(
  camera: AppCameraModel,
  { events = [], successor }: NoticeContext = {},
  now = Date.now(),
): Notice | undefined {
  const { isPlanKnown, isLimitReached, subscription } = camera
  if (!hasRunningPlan(camera)) {
    const isPaused = subscription?.subscriptionStatus === 'reactivation'
    const missing = isPaused ? texts.planPaused : texts.onboardSubscribeToPlanWarning
    return { text: successor ? texts.replacedBy(successor) : missing, tone: 'calm' }
  }
  // Bills and planned pauses only concern the owner.
  const isPlanVisible = hasPermission(camera, 'viewSubscription')
  if (isPlanVisible && subscription?.subscriptionStatus === 'activeNotPaid') {
    return { text: texts.notPaid, tone: 'problem' }
  }
  const isAtLimit = isPlanKnown ? isLimitReached : events.includes('planLimit')
  if (isAtLimit) return { text: texts.camerasLimitReached, tone: 'problem' }
  const problem = problemText(camera, now)
  const pause =
    isPlanVisible && subscription?.endDate
      ? texts.planPauses(formatBillingDate(getBillingDateFromEpochMs(subscription.endDate)))
      : undefined
  // If the plan will be paused, show the date of the pause instead of the warning about a low battery. The battery
  // also has an icon, but only the date explains why there is a button to cancel the pause.
  if (problem && !(pause && problem === texts.batteryNearlyEmpty)) return { text: problem, tone: 'problem' }
  return pause ? { text: pause, tone: 'calm' } : undefined
}

/**
 * A device that hasn't synced for this long has a problem. Shorter gaps are normal: devices that sync once a day can
 * miss a day or two if the signal is weak.
 */
const silentAfterMs = 3 * dayMs

/**
 * Without a connection, the problems in the last known status are still shown for this long: users need them most when
 * they are outdoors. Later, they say too little about the device.
 */
const problemsRelevantMs = 3 * dayMs

/** Describes an empty battery, or a device that hasn't synced for days, according to the last known status. */
function problemText(camera: AppCameraModel, now: number): string | undefined {
  const {
    statusIs,
    statusToldAt = now,
    battery,
    batteryPercentage,
    externalBatteryLevel,
    lastSyncTimestamp = 0,
  } = camera
  if (statusIs !== 'known' || now - statusToldAt >= problemsRelevantMs) return undefined
  const hasExternalPower = externalBatteryLevel !== undefined && !noPower.includes(externalBatteryLevel)
  if (!hasExternalPower && batteryPercentage === 0) return texts.batteryEmpty
  // Nothing is known about the time since the status was received: the phone may have had no connection.
  const knownUntil = Math.min(now, statusToldAt)
  const silentMs = lastSyncTimestamp > 0 ? knownUntil - convertTimestampToMs(lastSyncTimestamp) : 0
  if (silentMs >= silentAfterMs) return texts.noContact(spanText(silentMs))
  return !hasExternalPower && battery === 'level5' ? texts.batteryNearlyEmpty : undefined
}
const noPower: readonly ExternalBatteryLevel[] = ['reserved', 'bar0']

export interface DeviceActivationNotice extends Notice {
  /** What the notice means for the user. */
  readonly detail: string
}

/**
 * Why a device isn't in operation: its setup is in progress or has failed, or its SIM isn't active. Undefined if it's
 * in operation.
 */
export function getDeviceActivationNotice({
  activationState,
  simState,
}: AppCameraModel): DeviceActivationNotice | undefined {
  if (activationState === 'timeoutOnboarding') return { ...texts.onboardTimeout, tone: 'problem' }
  switch (simState) {
    case 'activationFailed':
      return { ...texts.onboardSimFailed, tone: 'problem' }
    case 'deactivated':
      return { ...texts.onboardSimDeactivated, tone: 'problem' }
    case 'deactivation':
      return { ...texts.onboardSimDeactivation, tone: 'calm' }
    case 'activated':
    case 'unknown':
      if (activationState === 'active') return undefined
      return { ...(activationState === 'onboarding' ? texts.onboardActivation : texts.onboardActivated), tone: 'calm' }
    default:
      return { ...texts.onboardActivation, tone: 'calm' }
  }
}

/**
 * Says how long ago the device has synced. If the app's information is outdated, says how old the information is
 * instead.
 */
export function getLastSyncText(
  { lastSyncTimestamp, statusToldAt }: Pick<AppCameraModel, 'lastSyncTimestamp' | 'statusToldAt'>,
  now = Date.now(),
): string {
  if (statusToldAt !== undefined && isOverAnHourOld(statusToldAt, now))
    return texts.statusOld(spanText(now - statusToldAt))
  if (lastSyncTimestamp === undefined || lastSyncTimestamp <= 0) return texts.neverSynced
  const syncedAt = convertTimestampToMs(lastSyncTimestamp)
  const ago = now - syncedAt
  if (ago < minuteMs) return texts.syncedNow
  if (ago < 60 * dayMs) return texts.syncedAgo(spanText(ago))
  return texts.syncedOn(formatDateWithMonthName(localDateTime(fromMillisecondsSinceEpoch(syncedAt))))
}

function spanText(spanMs: number): string {
  if (spanMs < hourMs) return texts.minutes(Math.floor(spanMs / minuteMs))
  return spanMs < dayMs ? texts.hours(Math.floor(spanMs / hourMs)) : texts.days(Math.floor(spanMs / dayMs))
}
