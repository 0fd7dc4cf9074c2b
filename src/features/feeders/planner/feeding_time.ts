import { getDawnOrDuskTime } from '../../../domain/devices/device_clock'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { SunPosition } from '../../../models/feeders/dawn_or_dusk'
import {
  type FeederProgramModel,
  type FeederProgramTimeSlot,
  FeedingDay,
  getIsoWeekdayNumber,
} from '../../../models/feeders/feeder_program'
import { getWeekdayThatStartsWeek } from '../../../utils/calendar_periods'
import { formatShortTimeOfDay, getShortWeekdayName } from '../../../utils/date_formats'
import { getFeedingClockTime } from './feeding_time_form_values'
import { feederPlannerTexts as texts } from './planner_texts'

/** Sorts feeding times by clock time. Dawn and dusk count as noon, since their time changes every day. */
export function sortFeedingTimeSlots(slots: readonly FeederProgramTimeSlot[]): readonly FeederProgramTimeSlot[] {
  const minutesOf = (slot: FeederProgramTimeSlot) => {
    const { hour, minute } = getFeedingClockTime(slot)
    return hour * 60 + minute
  }
  return slots.toSorted((a, b) => minutesOf(a) - minutesOf(b) || ((a.id ?? '') < (b.id ?? '') ? -1 : 1))
}

/** "6:30 am" or "Dusk" */
export const formatFeedingStartTime = (slot: FeederProgramTimeSlot): string =>
  slot.sunPosition ? texts[slot.sunPosition] : formatShortTimeOfDay(getFeedingClockTime(slot))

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

export const abbreviateFeedingWeekday = (day: FeedingDay): string =>
  getShortWeekdayName({ dayOfWeek: getIsoWeekdayNumber(day) })

/** "Every day", "Weekdays", "Mon, Fri" */
export function formatFeedingWeekdays(days: readonly FeedingDay[]): string {
  const isWeekend = (day: FeedingDay) => getIsoWeekdayNumber(day) > 5
  // This version of the app doesn't know the days, see `unknownDays`.
  if (days.length === 0) return texts.otherDays
  if (days.length === 7) return texts.everyDay
  if (days.length === 5 && !days.some(isWeekend)) return texts.weekdays
  if (days.length === 2 && days.every(isWeekend)) return texts.weekends
  return getWeekdaysInCalendarOrder()
    .filter(day => days.includes(day))
    .map(abbreviateFeedingWeekday)
    .join(', ')
}

const maxShownTimes = 3
const maxLines = 2

/**
 * Summary of the active feeding times: "6:30 am, Dusk · Every day". Times on other days get their own line. If that
 * takes too many lines, the summary leaves out the days.
 */
export function summarizeFeedingTimes({ timeSlots }: Pick<FeederProgramModel, 'timeSlots'>): readonly string[] {
  const active = sortFeedingTimeSlots(timeSlots.filter(({ isEnabled }) => isEnabled))
  if (active.length === 0) return [timeSlots.length === 0 ? texts.noTimes : texts.allTimesOff]
  const daysOf = (slot: FeederProgramTimeSlot) => formatFeedingWeekdays(slot.days)
  const days = [...new Set(active.map(daysOf))]
  if (days.length > maxLines) return [texts.times(listStartTimes(active), texts.differentDays)]
  return days.map(each => texts.times(listStartTimes(active.filter(slot => daysOf(slot) === each)), each))
}

function listStartTimes(slots: readonly FeederProgramTimeSlot[]): readonly string[] {
  const starts = slots.map(formatFeedingStartTime)
  if (starts.length <= maxShownTimes) return starts
  const shown = starts.slice(0, maxShownTimes - 1)
  return [...shown, texts.moreTimes(starts.length - shown.length)]
}

/** Whether the program is on for this feeder and has an active feeding time. */
export const isFeedingProgramEnabled = ({ feeders, timeSlots }: FeederProgramModel, feederId: number): boolean =>
  feeders.some(feeder => feeder.feederId === feederId && feeder.isActive) && timeSlots.some(slot => slot.isEnabled)

const maxFeedingTimes = 27

/** Whether the feeder has as many feeding times as it supports. Programs that are off on this feeder don't count. */
export const isFeedingScheduleFull = (programs: readonly FeederProgramModel[], feederId: number): boolean =>
  programs
    .filter(program => isFeedingProgramEnabled(program, feederId))
    .flatMap(({ timeSlots }) => timeSlots)
    .filter(({ isEnabled }) => isEnabled).length >= maxFeedingTimes

/**
 * Whether the program belongs to the user. Only then may they change its name and feeding times, even if they may
 * change the feeders that follow it. A feeder without `foreignUserId` has the same owner as the program.
 */
export function isOwnFeedingProgram(
  { feeders }: Pick<FeederProgramModel, 'feeders'>,
  devices: readonly Pick<AppCameraModel, 'cloudId' | 'isForeign'>[],
  userId: number | undefined,
): boolean {
  const feederOfSameOwner = devices.find(({ cloudId }) =>
    feeders.some(({ feederId, foreignUserId }) => feederId === cloudId && foreignUserId === undefined),
  )
  if (feederOfSameOwner) return !feederOfSameOwner.isForeign
  const ownerId = feeders.find(({ foreignUserId }) => foreignUserId !== undefined)?.foreignUserId
  return ownerId === undefined || ownerId === userId
}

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
