import { getDawnOrDuskTime } from '../../../domain/devices/device_clock'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { SunPosition } from '../../../models/feeders/dawn_or_dusk'
import {
  type FeederProgramModel,
  type FeederProgramTimeSlot,
  FeedingDay,
  type FeedingSpeed,
  getIsoWeekdayNumber,
} from '../../../models/feeders/feeder_program'
import { getWeekdayThatStartsWeek } from '../../../utils/calendar_periods'
import { formatShortTimeOfDay, getShortWeekdayName, type TimeOfDay } from '../../../utils/date_formats'
import { feederPlannerTexts as texts } from './planner_texts'

/** The start of a feeding time: a clock time, dawn or dusk. */
export type TimeSlotSelection = 'selectTime' | SunPosition

/** A feeding time in the editor. `time` keeps the clock time while dawn or dusk is selected. */
export interface FeedingTime {
  readonly selection: TimeSlotSelection
  readonly time: TimeOfDay
  readonly seconds: number
  readonly speed: FeedingSpeed
  readonly days: readonly FeedingDay[]
}

export const defaultFirstFeedingTime: FeedingTime = {
  selection: 'selectTime',
  time: { hour: 0, minute: 0 },
  seconds: 8,
  speed: 'mid',
  days: FeedingDay.members,
}
export const defaultAdditionalFeedingTime: FeedingTime = {
  ...defaultFirstFeedingTime,
  time: { hour: 12, minute: 0 },
  seconds: 6,
}

const clockTimeOf = ({ hours = 12, minutes = 0 }: FeederProgramTimeSlot): TimeOfDay => ({
  hour: hours,
  minute: minutes,
})

export const fillFromTimeSlot = (slot: FeederProgramTimeSlot): FeedingTime => ({
  selection: slot.sunPosition ?? 'selectTime',
  time: clockTimeOf(slot),
  seconds: slot.duration,
  speed: slot.speed,
  days: FeedingDay.members.filter(day => slot.days.includes(day)),
})

/** Converts the editor's data to the server's format. An existing feeding time that is turned off stays off. */
export function buildTimeSlot(
  { selection, time, seconds, speed, days }: FeedingTime,
  existing?: FeederProgramTimeSlot,
): FeederProgramTimeSlot {
  const byClock = selection === 'selectTime'
  return {
    id: existing?.id,
    hours: byClock ? time.hour : undefined,
    minutes: byClock ? time.minute : undefined,
    sunPosition: byClock ? undefined : selection,
    duration: seconds,
    speed,
    days,
    isEnabled: existing?.isEnabled ?? true,
  }
}

const startEvents = { selectTime: 'Timeslot_selectatime', dawn: 'TimeSlot_Dawn', dusk: 'TimeSlot_Dusk' } as const
const speedEvents = { low: 'Speed_Low', mid: 'Speed_Mid', high: 'Speed_high' } as const

/** The analytics event for a change to an existing feeding time. Undefined if the change isn't tracked. */
export function getFeedingTimeChangeEventName(previous: FeedingTime, next: FeedingTime): string | undefined {
  if (next.selection !== previous.selection || next.time !== previous.time) return startEvents[next.selection]
  if (next.speed !== previous.speed) return speedEvents[next.speed]
  return next.days === FeedingDay.members ? 'ActiveDays_SelectAll' : undefined
}

/** Sorts feeding times by clock time. Dawn and dusk count as noon, since their time changes every day. */
export function sortFeedingTimeSlots(slots: readonly FeederProgramTimeSlot[]): readonly FeederProgramTimeSlot[] {
  const minutesOf = (slot: FeederProgramTimeSlot) => {
    const { hour, minute } = clockTimeOf(slot)
    return hour * 60 + minute
  }
  return slots.toSorted((a, b) => minutesOf(a) - minutesOf(b) || ((a.id ?? '') < (b.id ?? '') ? -1 : 1))
}

/** "6:30 am" or "Dusk" */
export const formatFeedingStartTime = (slot: FeederProgramTimeSlot): string =>
  slot.sunPosition ? texts[slot.sunPosition] : formatShortTimeOfDay(clockTimeOf(slot))

/** "about 7:21 am", for a feeding time that follows the sun. */
export function formatEstimatedFeedingTime(position: SunPosition, feeder: AppCameraModel): string | undefined {
  const time = getDawnOrDuskTime(position, feeder)
  return time && texts.about(formatShortTimeOfDay(time))
}

/** The weekdays in the order of the user's calendar. In the US, for example, Sunday comes first. */
export function getWeekdaysInCalendarOrder(firstDay = getWeekdayThatStartsWeek()): readonly FeedingDay[] {
  const position = (day: FeedingDay) => (getIsoWeekdayNumber(day) - firstDay + 7) % 7
  return FeedingDay.members.toSorted((a, b) => position(a) - position(b))
}

export const getShortFeedingWeekdayName = (day: FeedingDay): string =>
  getShortWeekdayName({ dayOfWeek: getIsoWeekdayNumber(day) })

/** "Every day", "Weekdays", "Mon, Fri" */
export function formatFeedingWeekdays(days: readonly FeedingDay[]): string {
  const isWeekend = (day: FeedingDay) => getIsoWeekdayNumber(day) > 5
  if (days.length === 7) return texts.everyDay
  if (days.length === 5 && !days.some(isWeekend)) return texts.weekdays
  if (days.length === 2 && days.every(isWeekend)) return texts.weekends
  return getWeekdaysInCalendarOrder()
    .filter(day => days.includes(day))
    .map(getShortFeedingWeekdayName)
    .join(', ')
}

/** Whether the program is on for this feeder and has an active feeding time. */
export const isFeedingProgramEnabled = ({ feeders, timeSlots }: FeederProgramModel, feederId: number): boolean =>
  feeders.some(feeder => feeder.feederId === feederId && feeder.isActive) && timeSlots.some(slot => slot.isEnabled)

const maxFeedingTimes = 27

/** Whether the feeder has as many feeding times as it supports. Programs that are off on this feeder don't count. */
export const hasMaxNumberOfFeedingTimes = (programs: readonly FeederProgramModel[], feederId: number): boolean =>
  programs
    .filter(({ feeders }) => feeders.some(feeder => feeder.feederId === feederId && feeder.isActive))
    .flatMap(({ timeSlots }) => timeSlots)
    .filter(({ isEnabled }) => isEnabled).length >= maxFeedingTimes

/** Whether the user may delete the program. It has to belong to the user, or not be assigned to any feeder. */
export function canDeleteProgram(
  { feeders }: FeederProgramModel,
  { isForeign }: Pick<AppCameraModel, 'isForeign'>,
  userId: number | undefined,
): boolean {
  const foreignUserId = feeders.find(({ foreignUserId }) => foreignUserId !== undefined)?.foreignUserId
  return (
    feeders.length === 0 ||
    (isForeign ? foreignUserId !== undefined && foreignUserId === userId : foreignUserId === undefined)
  )
}
