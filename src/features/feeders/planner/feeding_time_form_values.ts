import type { SunPosition } from '../../../models/feeders/dawn_or_dusk'
import { type FeederProgramTimeSlot, FeedingDay, type FeedingSpeed } from '../../../models/feeders/feeder_program'
import type { TimeOfDay } from '../../../utils/date_formats'

/** The start of a feeding time: a clock time, dawn or dusk. */
export type TimeSlotSelection = 'selectTime' | SunPosition

/** A feeding time in the editor. `time` keeps the clock time while dawn or dusk is selected. */
export interface FeedingTimeFormValues {
  readonly selection: TimeSlotSelection
  readonly time: TimeOfDay
  readonly seconds: number
  /** Undefined if this version of the app doesn't know the speed. It then stays the same. */
  readonly speed: FeedingSpeed | undefined
  readonly days: readonly FeedingDay[]
}

export const defaultFirstFeedingTime: FeedingTimeFormValues = {
  selection: 'selectTime',
  time: { hour: 0, minute: 0 },
  seconds: 8,
  speed: 'mid',
  days: FeedingDay.members,
}

export const defaultAdditionalFeedingTime: FeedingTimeFormValues = {
  ...defaultFirstFeedingTime,
  time: { hour: 12, minute: 0 },
  seconds: 6,
}

export const getFeedingClockTime = ({ hours = 12, minutes = 0 }: FeederProgramTimeSlot): TimeOfDay => ({
  hour: hours,
  minute: minutes,
})

export const fillFromTimeSlot = (slot: FeederProgramTimeSlot): FeedingTimeFormValues => ({
  selection: slot.sunPosition ?? 'selectTime',
  time: getFeedingClockTime(slot),
  seconds: slot.duration,
  speed: typeof slot.speed === 'string' ? slot.speed : undefined,
  days: FeedingDay.members.filter(day => slot.days.includes(day)),
})

/** Converts the editor's data to the server's format. An existing feeding time that is turned off stays off. */
export function buildTimeSlot(
  { selection, time, seconds, speed, days }: FeedingTimeFormValues,
  existing?: FeederProgramTimeSlot,
): FeederProgramTimeSlot {
  const byClock = selection === 'selectTime'
  return {
    id: existing?.id,
    hours: byClock ? time.hour : undefined,
    minutes: byClock ? time.minute : undefined,
    sunPosition: byClock ? undefined : selection,
    duration: seconds,
    speed: speed ?? existing?.speed ?? 'mid',
    days,
    ...(existing?.unknownDays && { unknownDays: existing.unknownDays }),
    isEnabled: existing?.isEnabled ?? true,
  }
}

const startEvents = { selectTime: 'Timeslot_selectatime', dawn: 'TimeSlot_Dawn', dusk: 'TimeSlot_Dusk' } as const

const speedEvents = { low: 'Speed_Low', mid: 'Speed_Mid', high: 'Speed_high' } as const

/** The analytics event for a change to an existing feeding time. Undefined if the change isn't tracked. */
export function getFeedingTimeChangeEventName(
  previous: FeedingTimeFormValues,
  next: FeedingTimeFormValues,
): string | undefined {
  if (next.selection !== previous.selection || next.time !== previous.time) return startEvents[next.selection]
  if (next.speed && next.speed !== previous.speed) return speedEvents[next.speed]
  return next.days === FeedingDay.members ? 'ActiveDays_SelectAll' : undefined
}
