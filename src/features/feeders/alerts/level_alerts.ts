import * as z from 'zod/mini'
import { clockOf, sunTime } from '../../../domain/devices/device_clock'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../../models/camera/changed_event'
import {
  dayOfWeekOf,
  type FeederProgramModel,
  type FeederProgramTimeSlot,
} from '../../../models/feeders/feeder_program'
import { startOfWeek } from '../../../utils/periods'
import { unixMs } from '../../../utils/unix_time'

const refilledFrom = 21

export type LevelEvent = Extract<ChangedEvent, 'emptyFeedLevel' | 'lowFeedLevel'>
/** The worse one first. */
export const levelEvents: readonly LevelEvent[] = ['emptyFeedLevel', 'lowFeedLevel']

/** What a feeder had done when its alert was shown. */
export const FeederDialogTimestamp = z.object({
  lastSyncedStatus: z.string(),
  executedTimeSlot: z.string(),
  /** By the feeder's calendar. */
  shownOn: z.string(),
})
export type FeederDialogTimestamp = z.infer<typeof FeederDialogTimestamp>

/** By the feeder's id and the event. */
export type ShownAlerts = Readonly<Record<string, FeederDialogTimestamp>>

export const keyOfAlert = (id: string, event: LevelEvent): string => `${id}_${event}`

export interface LevelAlert {
  readonly feeder: AppCameraModel
  readonly event: LevelEvent
  readonly timestamp: FeederDialogTimestamp
}

/**
 * What there is to say of a feeder's hopper. The same comes again when the feeder has reported or fed since, but not on
 * the same day; and nothing before its programs have fed in this week.
 */
export function alertOf(
  feeder: AppCameraModel,
  events: readonly ChangedEvent[],
  programs: readonly FeederProgramModel[],
  shown: ShownAlerts,
  nowMs = Date.now(),
): LevelAlert | undefined {
  // Who has just refilled it knows better than a report of before.
  const isRefilled = (feeder.feedLevel ?? 0) >= refilledFrom
  const event = isRefilled ? undefined : levelEvents.find(each => events.includes(each))
  const now = clockOf(feeder, nowMs)
  const executed = event && latestFeeding(feeder, programs, now)
  if (!executed) return undefined
  const { lastSyncTimestamp } = feeder
  const timestamp = {
    lastSyncedStatus: new Date(lastSyncTimestamp === undefined ? nowMs : unixMs(lastSyncTimestamp)).toISOString(),
    executedTimeSlot: new Date(executed.epochMilliseconds).toISOString(),
    shownOn: `${now.toPlainDate()}`,
  }
  const former = shown[keyOfAlert(feeder.id, event)]
  const isNew =
    !former ||
    (former.shownOn !== timestamp.shownOn &&
      (timestamp.lastSyncedStatus > former.lastSyncedStatus || timestamp.executedTimeSlot > former.executedTimeSlot))
  return isNew ? { feeder, event, timestamp } : undefined
}

/** When its programs last fed in this week, which begins on Monday. */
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
    slot.days.map(day => momentOf(slot, monday.add({ days: dayOfWeekOf(day) - 1 }), feeder, now.timeZoneId)),
  )
  return feedings
    .filter(at => Temporal.ZonedDateTime.compare(at, now) < 0)
    .toSorted(Temporal.ZonedDateTime.compare)
    .at(-1)
}

function momentOf(slot: FeederProgramTimeSlot, day: Temporal.PlainDate, feeder: AppCameraModel, timeZone: string) {
  const byClock = new Temporal.PlainTime(slot.hours ?? 0, slot.minutes ?? 0)
  const plainTime = (slot.sunPosition && sunTime(slot.sunPosition, feeder, day)) ?? byClock
  return day.toZonedDateTime({ timeZone, plainTime })
}

/** How full those are that run out, in one word to compare. */
export const levelsRunningOut = (feeders: readonly AppCameraModel[] = []): string =>
  feeders.flatMap(({ id, feedLevel = refilledFrom }) => (feedLevel < refilledFrom ? `${id} ${feedLevel}` : [])).join()

/** Who has refilled a feeder is told anew when it runs low again. */
export function withoutRefilled(shown: ShownAlerts, feeders: readonly AppCameraModel[]): ShownAlerts {
  const refilled = new Set(
    feeders
      .filter(({ feedLevel = 0 }) => feedLevel >= refilledFrom)
      .flatMap(({ id }) => levelEvents.map(event => keyOfAlert(id, event))),
  )
  const kept = Object.entries(shown).filter(([key]) => !refilled.has(key))
  return kept.length === Object.keys(shown).length ? shown : Object.fromEntries(kept)
}
