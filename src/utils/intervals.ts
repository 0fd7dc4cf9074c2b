import type { WallClock } from './camera_time'
import { firstOfMonth, startOfWeek, type TimeRange, type TrackerType } from './periods'

/** Who measured what a chart shows. A weather station does so every few minutes. */
export type AggregationDeviceType = 'camera' | 'feeder' | 'rws'

interface SplitOptions {
  /** The longer stretches of a table. */
  readonly coarse?: boolean
  /** A week with the day before it and the day after it, so that a line can run in and out. */
  readonly additionalPeriod?: boolean
}

/**
 * Cuts the period that begins with a day into the stretches that its chart has a point or a bar for, in the order of
 * time. They are read from the device's own clock, so a day always has 24 hours.
 */
export function splitIntoPeriods(
  type: TrackerType,
  start: Temporal.PlainDate,
  device: AggregationDeviceType,
  { coarse = false, additionalPeriod = false }: SplitOptions = {},
): readonly TimeRange[] {
  switch (type) {
    case 'day':
    case 'day24h':
      if (device === 'rws') return steps(start, 288, { minutes: 5 })
      return coarse ? steps(start, 8, { hours: 3 }) : steps(start, 24, { hours: 1 })
    case 'week':
      if (device === 'rws') return steps(start, 168, { hours: 1 })
      return additionalPeriod ? steps(start.subtract({ days: 1 }), 9, { days: 1 }) : steps(start, 7, { days: 1 })
    case 'month':
      return restOfMonth(start, coarse ? 7 : 1)
    case 'quarter':
      return device === 'rws' ? weeksOfQuarter(start) : daysOfQuarter(start, device, coarse)
  }
}

/** Where a moment lies among stretches in the order of time, or -1. */
export function indexOfMoment(ranges: readonly TimeRange[], moment: WallClock | Temporal.PlainDateTime): number {
  const time = Temporal.PlainDateTime.from(moment)
  let from = 0
  let to = ranges.length - 1
  while (from <= to) {
    const middle = (from + to) >> 1
    const range = ranges[middle]
    if (!range) break
    if (Temporal.PlainDateTime.compare(time, range.start) < 0) to = middle - 1
    else if (Temporal.PlainDateTime.compare(time, range.end) >= 0) from = middle + 1
    else return middle
  }
  return -1
}

function steps(first: Temporal.PlainDate, count: number, step: Temporal.DurationLike): TimeRange[] {
  return chain(first.toPlainDateTime(), count, start => start.add(step))
}

function chain(
  first: Temporal.PlainDateTime,
  count: number,
  next: (start: Temporal.PlainDateTime) => Temporal.PlainDateTime,
): TimeRange[] {
  let start = first
  return Array.from({ length: count }, () => {
    const range = { start, end: next(start) }
    start = range.end
    return range
  })
}

/** From a day to the end of its month, so many days at a time; what is left at the end is shorter. */
function restOfMonth(first: Temporal.PlainDate, days: number): TimeRange[] {
  const end = firstOfMonth(first).add({ months: 1 }).toPlainDateTime()
  const count = Math.ceil((first.daysInMonth - first.day + 1) / days)
  return chain(first.toPlainDateTime(), count, start => {
    const next = start.add({ days })
    return Temporal.PlainDateTime.compare(next, end) < 0 ? next : end
  })
}

function daysOfQuarter(start: Temporal.PlainDate, device: 'camera' | 'feeder', coarse: boolean): TimeRange[] {
  const month = firstOfMonth(start)
  return [start, month.add({ months: 1 }), month.add({ months: 2 })].flatMap(first => {
    if (device === 'feeder') return restOfMonth(first, 1)
    return coarse ? halvesOfMonth(first) : restOfMonth(first, 4)
  })
}

function halvesOfMonth(first: Temporal.PlainDate): TimeRange[] {
  const start = first.toPlainDateTime()
  const middle = start.add({ days: Math.trunc(first.daysInMonth / 2) })
  const end = firstOfMonth(first).add({ months: 1 }).toPlainDateTime()
  return [
    { start, end: middle },
    { start: middle, end },
  ]
}

/** Whole weeks from the Monday on or before the day, until the third month is over. */
function weeksOfQuarter(start: Temporal.PlainDate): TimeRange[] {
  const monday = startOfWeek(start)
  const days = monday.until(firstOfMonth(start).add({ months: 3 }), { largestUnit: 'days' }).days
  return steps(monday, Math.ceil(days / 7), { weeks: 1 })
}
