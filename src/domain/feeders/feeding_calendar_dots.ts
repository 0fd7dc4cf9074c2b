import {
  type FeederProgramModel,
  type FeederProgramStatus,
  getIsoWeekdayNumber,
} from '../../models/feeders/feeder_program'

/** Marks a program's feedings on one day of the calendar. */
export interface FeederTimeSlotDot {
  /** A CSS color. */
  readonly color: string
  readonly isCompleted: boolean
  /** If false, the calendar shows a bar instead of a dot, because no program will feed. */
  readonly isEnabled: boolean
}

/** The color of the default program. The server uses red, which the app reserves for warnings. */
export const defaultColor = '#eeeeee'
const serversDefaultColor = '#eb3843'
const noProgramBar: FeederTimeSlotDot = { color: '#7b7c81', isCompleted: false, isEnabled: false }

/**
 * Converts a color like "0x8048CAE4" or "Color(0x8048CAE4)" from the server to CSS, without transparency. Black if the
 * format is different.
 */
export function convertProgramColorToCss(text: string): string {
  const [, digits = '000000'] = /0x[\da-f]{2}([\da-f]{6})\)?$/i.exec(text) ?? []
  const color = `#${digits.toLowerCase()}`
  return color === serversDefaultColor ? defaultColor : color
}

/** The day in the feeder's time zone, as "2024-05-31". */
export const getFeedingDate = ({ day }: FeederProgramStatus): string => day.slice(0, 10)

/**
 * Returns what a feeder's calendar shows on one day: one dot for each program that feeds on this day. If the feeder
 * has no program, today and all later days show a bar instead.
 */
export function getCalendarFeedingDots(
  day: Temporal.PlainDate,
  feederId: number,
  today: Temporal.PlainDate,
  programs: readonly FeederProgramModel[],
  /** The statuses of this feeder's programs on this day. */
  statuses: readonly FeederProgramStatus[],
): readonly FeederTimeSlotDot[] {
  const assignedPrograms = programs.flatMap(program => {
    const assigned = program.feeders.filter(feeder => feeder.feederId === feederId)
    return assigned[0] ? [{ program, color: assigned[0].color, isActive: assigned.some(each => each.isActive) }] : []
  })
  const dots = assignedPrograms.flatMap(({ program, color, isActive }): FeederTimeSlotDot[] => {
    const status = statuses.find(({ programId }) => programId === program.id)
    // Finished feedings stay visible even if the program has been changed since.
    if (!status || !(status.isFinished || (isActive && feedsOn(program, day)))) return []
    return [{ color: convertProgramColorToCss(color), isCompleted: status.isFinished, isEnabled: true }]
  })
  // Create one dot for each deleted program that has feedings on this day. These feedings have no program ID, but
  // each program has its own color, so the color shows which feedings belong together.
  const deletedDots = new Map(
    statuses.flatMap(({ programId, color, isFinished }) =>
      programId === undefined
        ? [[color, { color: convertProgramColorToCss(color), isCompleted: isFinished, isEnabled: isFinished }]]
        : [],
    ),
  )
  const all = [...dots, ...deletedDots.values()]
  if (all.length === 0 && assignedPrograms.length === 0 && Temporal.PlainDate.compare(day, today) >= 0)
    return [noProgramBar]
  const order = ({ color }: FeederTimeSlotDot) => (color === defaultColor ? 0 : 1)
  return all.toSorted((one, other) => order(one) - order(other))
}

const feedsOn = ({ timeSlots }: FeederProgramModel, { dayOfWeek }: Temporal.PlainDate): boolean =>
  timeSlots.some(({ isEnabled, days }) => isEnabled && days.some(day => getIsoWeekdayNumber(day) === dayOfWeek))
