import * as z from 'zod/mini'
import { getCurrentDeviceTime, getDawnOrDuskTime } from '../../../domain/devices/device_clock'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../../models/camera/device_status_changes'
import { isHopperFilled } from '../../../models/camera/feeder_request_rules'
import {
  type FeederProgramModel,
  type FeederProgramTimeSlot,
  getIsoWeekdayNumber,
} from '../../../models/feeders/feeder_program'
import { startOfWeek } from '../../../utils/calendar_periods'
import { convertTimestampToMs } from '../../../utils/unix_time'

export type LowHopperAlertType = Extract<ChangedEvent, 'emptyFeedLevel' | 'lowFeedLevel'>
/**
 * Events about a low or empty hopper, the more urgent one first. If a feeder reports both, only the alert about the
 * empty hopper is shown.
 */
export const lowHopperAlertTypes: readonly LowHopperAlertType[] = ['emptyFeedLevel', 'lowFeedLevel']

/**
 * The feeder's last sync and last feeding before an alert. The alert is only repeated after a newer sync or feeding.
 */
export const LowHopperAlertHistoryEntry = z.object({
  lastSyncedStatus: z.string(),
  executedTimeSlot: z.string(),
  /** The day on which the alert was shown, in the feeder's time zone. */
  shownOn: z.string(),
})
export type LowHopperAlertHistoryEntry = z.infer<typeof LowHopperAlertHistoryEntry>

/** The alerts that the user has seen. Each key consists of the feeder's ID and the type of the alert. */
export type LowHopperAlertHistory = Readonly<Record<string, LowHopperAlertHistoryEntry>>

export const createLowHopperAlertId = (id: string, event: LowHopperAlertType): string => `${id}_${event}`

export interface LowHopperAlert {
  readonly feeder: AppCameraModel
  readonly event: LowHopperAlertType
  readonly timestamp: LowHopperAlertHistoryEntry
}

/**
 * Returns the alert about a low or empty hopper that should be shown now, if any. An alert is repeated on a later day
 * if the feeder has synced or fed since. Before the first scheduled feeding of the week, there is no alert.
 */
export function findLowHopperAlertToShow(
  feeder: AppCameraModel,
  events: readonly ChangedEvent[],
  programs: readonly FeederProgramModel[],
  shown: LowHopperAlertHistory,
  nowMs = Date.now(),
): LowHopperAlert | undefined {
  const event = isHopperFilled(feeder) ? undefined : lowHopperAlertTypes.find(each => events.includes(each))
  const now = getCurrentDeviceTime(feeder, nowMs)
  const lastFeeding = event && latestFeeding(feeder, programs, now)
  if (!lastFeeding) return undefined
  const { lastSyncTimestamp } = feeder
  const timestamp = {
    lastSyncedStatus: new Date(
      lastSyncTimestamp === undefined ? nowMs : convertTimestampToMs(lastSyncTimestamp),
    ).toISOString(),
    executedTimeSlot: new Date(lastFeeding.epochMilliseconds).toISOString(),
    shownOn: `${now.toPlainDate()}`,
  }
  const previous = shown[createLowHopperAlertId(feeder.id, event)]
  const isNew =
    !previous ||
    (previous.shownOn !== timestamp.shownOn &&
      (timestamp.lastSyncedStatus > previous.lastSyncedStatus ||
        timestamp.executedTimeSlot > previous.executedTimeSlot))
  return isNew ? { feeder, event, timestamp } : undefined
}

/** The most recent scheduled feeding since Monday. */
function latestFeeding(
  feeder: AppCameraModel,
  programs: readonly FeederProgramModel[],
  now: Temporal.ZonedDateTime,
): Temporal.ZonedDateTime | undefined {
  const monday = startOfWeek(now.toPlainDate())
  const slots = programs
    .filter(({ feeders }) => feeders.some(({ feederId }) => feederId === feeder.cloudId))
    .flatMap(({ timeSlots }) => timeSlots.filter(({ isEnabled }) => isEnabled))
  const feedings = slots.flatMap(slot =>
    slot.days.map(day => startOf(slot, monday.add({ days: getIsoWeekdayNumber(day) - 1 }), feeder, now.timeZoneId)),
  )
  return feedings
    .filter(at => Temporal.ZonedDateTime.compare(at, now) < 0)
    .toSorted(Temporal.ZonedDateTime.compare)
    .at(-1)
}

function startOf(slot: FeederProgramTimeSlot, day: Temporal.PlainDate, feeder: AppCameraModel, timeZone: string) {
  const byClock = new Temporal.PlainTime(slot.hours ?? 0, slot.minutes ?? 0)
  const plainTime = (slot.sunPosition && getDawnOrDuskTime(slot.sunPosition, feeder, day)) ?? byClock
  return day.toZonedDateTime({ timeZone, plainTime })
}

/** Combines all low feed levels into one string, so that a change of any of them can be detected. */
export const serializeLowFeedLevels = (feeders: readonly AppCameraModel[] = []): string =>
  feeders
    .filter(feeder => feeder.feedLevel !== undefined && !isHopperFilled(feeder))
    .map(({ id, feedLevel }) => `${id} ${feedLevel}`)
    .join()

/** Removes the alerts of refilled feeders, so that they appear again when the feeders run low. */
export function removeAlertsOfRefilledFeeders(
  shown: LowHopperAlertHistory,
  feeders: readonly AppCameraModel[],
): LowHopperAlertHistory {
  const refilled = new Set(
    feeders
      .filter(isHopperFilled)
      .flatMap(({ id }) => lowHopperAlertTypes.map(event => createLowHopperAlertId(id, event))),
  )
  const remaining = Object.entries(shown).filter(([key]) => !refilled.has(key))
  return remaining.length === Object.keys(shown).length ? shown : Object.fromEntries(remaining)
}
