import { dayOfWeekOf, type FeederProgramModel, type FeederProgramStatus } from '../../models/feeders/feeder_program'

/** What a program does, or did, on one day. */
export interface FeederTimeSlotDot {
  /** Of a style sheet. */
  readonly color: string
  readonly isCompleted: boolean
  /** False for a bar, which says that nothing feeds. */
  readonly isEnabled: boolean
}

/** Of the usual program. The server has red for it, which the app keeps for what needs attention. */
export const defaultColor = '#eeeeee'
const serversDefaultColor = '#eb3843'
const nothingFeeds: FeederTimeSlotDot = { color: '#7b7c81', isCompleted: false, isEnabled: false }

/** "0x8048CAE4" without its transparency. Black where the server writes something else. */
export function dotColor(text: string): string {
  const [, digits = '000000'] = /^0x[\da-f]{2}([\da-f]{6})\)?$/i.exec(text) ?? []
  const color = `#${digits.toLowerCase()}`
  return color === serversDefaultColor ? defaultColor : color
}

/** The day of the feeder that a status tells of, as "2024-05-31". */
export const dayOfStatus = ({ day }: FeederProgramStatus): string => day.slice(0, 10)

/**
 * What a feeder's calendar shows on one day: a dot for each program that has fed or is going to, however often. A feeder
 * without a program has a bar from today on.
 */
export function dotsOn(
  day: Temporal.PlainDate,
  feederId: number,
  today: Temporal.PlainDate,
  programs: readonly FeederProgramModel[],
  /** Of this feeder and this day. */
  statuses: readonly FeederProgramStatus[],
): readonly FeederTimeSlotDot[] {
  const own = programs.flatMap(program => {
    const assigned = program.feeders.filter(feeder => feeder.feederId === feederId)
    return assigned[0] ? [{ program, color: assigned[0].color, isActive: assigned.some(each => each.isActive) }] : []
  })
  const dots = own.flatMap(({ program, color, isActive }): FeederTimeSlotDot[] => {
    const status = statuses.find(({ programId }) => programId === program.id)
    // What has been fed stays, whatever was changed since.
    if (!status || !(status.isFinished || (isActive && feedsOn(program, day)))) return []
    return [{ color: dotColor(color), isCompleted: status.isFinished, isEnabled: true }]
  })
  // What a program did that has been deleted since. Each had a colour of its own.
  const ofDeleted = new Map(
    statuses.flatMap(({ programId, color, isFinished }) =>
      programId === undefined
        ? [[color, { color: dotColor(color), isCompleted: isFinished, isEnabled: isFinished }]]
        : [],
    ),
  )
  const all = [...dots, ...ofDeleted.values()]
  if (all.length === 0 && own.length === 0 && Temporal.PlainDate.compare(day, today) >= 0) return [nothingFeeds]
  const isUsual = ({ color }: FeederTimeSlotDot) => (color === defaultColor ? 0 : 1)
  return all.toSorted((one, other) => isUsual(one) - isUsual(other))
}

const feedsOn = ({ timeSlots }: FeederProgramModel, { dayOfWeek }: Temporal.PlainDate): boolean =>
  timeSlots.some(({ isEnabled, days }) => isEnabled && days.some(day => dayOfWeekOf(day) === dayOfWeek))
