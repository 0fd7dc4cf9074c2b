import { sunTime } from '../../../domain/devices/device_clock'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import {
  dayOfWeekOf,
  type FeederProgramModel,
  type FeederProgramTimeSlot,
  FeedingDay,
  type FeedingSpeed,
  type SunPosition,
} from '../../../models/feeders/feeder_program'
import { shortWeekdayName, spokenTimeOfDay, type TimeOfDay } from '../../../utils/date_formats'
import { firstDayOfWeek } from '../../../utils/periods'
import { plannerTexts as texts } from './planner_texts'

/** How a feeding time begins: by the clock, or with the sun. */
export type TimeSlotSelection = 'selectTime' | SunPosition

/** A feeding time while somebody sets it. The clock's time stays while the sun is chosen. */
export interface FeedingTime {
  readonly selection: TimeSlotSelection
  readonly time: TimeOfDay
  readonly seconds: number
  readonly speed: FeedingSpeed
  readonly days: readonly FeedingDay[]
}

export const firstOfProgram: FeedingTime = {
  selection: 'selectTime',
  time: { hour: 0, minute: 0 },
  seconds: 8,
  speed: 'mid',
  days: FeedingDay.members,
}
export const anotherTime: FeedingTime = { ...firstOfProgram, time: { hour: 12, minute: 0 }, seconds: 6 }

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

/** Who changes a feeding time that is off doesn't switch it on by that. */
export function buildTimeSlot(
  { selection, time, seconds, speed, days }: FeedingTime,
  former?: FeederProgramTimeSlot,
): FeederProgramTimeSlot {
  const byClock = selection === 'selectTime'
  return {
    id: former?.id,
    hours: byClock ? time.hour : undefined,
    minutes: byClock ? time.minute : undefined,
    sunPosition: byClock ? undefined : selection,
    duration: seconds,
    speed,
    days,
    isEnabled: former?.isEnabled ?? true,
  }
}

const starts = { selectTime: 'Timeslot_selectatime', dawn: 'TimeSlot_Dawn', dusk: 'TimeSlot_Dusk' } as const
const speeds = { low: 'Speed_Low', mid: 'Speed_Mid', high: 'Speed_high' } as const

/** How reports call what was chosen in a feeding time that is being changed. Undefined for what they don't tell. */
export function choiceEvent(former: FeedingTime, next: FeedingTime): string | undefined {
  if (next.selection !== former.selection || next.time !== former.time) return starts[next.selection]
  if (next.speed !== former.speed) return speeds[next.speed]
  return next.days === FeedingDay.members ? 'ActiveDays_SelectAll' : undefined
}

/** Dawn and dusk stand at noon, since they are elsewhere each day. */
export function sortedTimeSlots(slots: readonly FeederProgramTimeSlot[]): readonly FeederProgramTimeSlot[] {
  const minutesOf = (slot: FeederProgramTimeSlot) => {
    const { hour, minute } = clockTimeOf(slot)
    return hour * 60 + minute
  }
  return slots.toSorted((a, b) => minutesOf(a) - minutesOf(b) || ((a.id ?? '') < (b.id ?? '') ? -1 : 1))
}

/** "6:30 am" or "Dusk" */
export const startText = (slot: FeederProgramTimeSlot): string =>
  slot.sunPosition ? texts[slot.sunPosition] : spokenTimeOfDay(clockTimeOf(slot))

/** "about 7:21 am", for a feeding time that follows the sun. */
export function sunText(position: SunPosition, feeder: AppCameraModel): string | undefined {
  const time = sunTime(position, feeder)
  return time && texts.about(spokenTimeOfDay(time))
}

/** In the order of the calendar. */
export function weekFrom(firstDay = firstDayOfWeek()): readonly FeedingDay[] {
  const place = (day: FeedingDay) => (dayOfWeekOf(day) - firstDay + 7) % 7
  return FeedingDay.members.toSorted((a, b) => place(a) - place(b))
}

export const shortDayName = (day: FeedingDay): string => shortWeekdayName({ dayOfWeek: dayOfWeekOf(day) })

/** "Every day", "Weekdays", "Mon, Fri" */
export function daysText(days: readonly FeedingDay[]): string {
  const isWeekend = (day: FeedingDay) => dayOfWeekOf(day) > 5
  if (days.length === 7) return texts.everyDay
  if (days.length === 5 && !days.some(isWeekend)) return texts.weekdays
  if (days.length === 2 && days.every(isWeekend)) return texts.weekends
  return weekFrom()
    .filter(day => days.includes(day))
    .map(shortDayName)
    .join(', ')
}

/** Whether a program feeds this feeder. */
export const isProgramActive = ({ feeders, timeSlots }: FeederProgramModel, feederId: number): boolean =>
  feeders.some(feeder => feeder.feederId === feederId && feeder.isActive) && timeSlots.some(slot => slot.isEnabled)

const mostTimes = 27

/** A feeder follows so many feeding times and no more. Those of programs that are off there don't count. */
export const isSchedulingLimitReached = (programs: readonly FeederProgramModel[], feederId: number): boolean =>
  programs
    .filter(({ feeders }) => feeders.some(feeder => feeder.feederId === feederId && feeder.isActive))
    .flatMap(({ timeSlots }) => timeSlots)
    .filter(({ isEnabled }) => isEnabled).length >= mostTimes

/** Whose a program is decides who may delete it. */
export function canDeleteProgram(
  { feeders }: FeederProgramModel,
  { isForeign }: Pick<AppCameraModel, 'isForeign'>,
  userId: number | undefined,
): boolean {
  const foreign = feeders.find(({ foreignUserId }) => foreignUserId !== undefined)?.foreignUserId
  return feeders.length === 0 || (isForeign ? foreign !== undefined && foreign === userId : foreign === undefined)
}
