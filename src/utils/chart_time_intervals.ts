import { countDaysBetween, getFirstDayOfMonth, startOfWeek, type TimeRange } from './calendar_periods'
import { type LocalDateTime, localDateTime, parseCameraLocal } from './camera_time'
import type { TrackerType } from './tracker_and_calendar_periods'

const minuteMs = 60_000
const hourMs = 60 * minuteMs
const dayMs = 24 * hourMs

/**
 * Time interval in a device's local time, excluding the end. `startMs` and `endMs` are calculated as if this time
 * were UTC. `start` and `end` are only created when they are read, since a chart has hundreds of intervals.
 */
export class ChartIntervalTimeRange implements TimeRange {
  constructor(
    readonly startMs: number,
    readonly endMs: number,
  ) {}

  get start(): Temporal.PlainDateTime {
    return Temporal.PlainDateTime.from(localDateTime({ epochMs: this.startMs, offsetMs: 0 }))
  }
  get end(): Temporal.PlainDateTime {
    return Temporal.PlainDateTime.from(localDateTime({ epochMs: this.endMs, offsetMs: 0 }))
  }
}

/** The kind of device that measured a chart's data: it determines the intervals. `rws` is a weather station. */
type AggregationDeviceType = 'camera' | 'feeder' | 'rws'

interface SplitOptions {
  /** Whether to use longer intervals, so that a table has fewer rows than the chart has points. */
  readonly coarse?: boolean
  /** Also includes the days before and after a week, so that the chart's line continues to its edges. */
  readonly additionalPeriod?: boolean
}

/**
 * Splits a period into intervals, one for each point or bar of its chart. They are in the device's local time without
 * daylight saving changes, so that a day always has 24 hours.
 */
export function splitIntoPeriods(
  type: TrackerType,
  start: Temporal.PlainDate,
  device: AggregationDeviceType,
  { coarse = false, additionalPeriod = false }: SplitOptions = {},
): readonly ChartIntervalTimeRange[] {
  switch (type) {
    case 'day':
    case 'day24h':
      if (device === 'rws') return steps(start, 288, 5 * minuteMs)
      return coarse ? steps(start, 8, 3 * hourMs) : steps(start, 24, hourMs)
    case 'week':
      if (device === 'rws') return steps(start, 168, hourMs)
      return additionalPeriod ? steps(start.subtract({ days: 1 }), 9, dayMs) : steps(start, 7, dayMs)
    case 'month':
      return restOfMonth(start, coarse ? 7 : 1)
    case 'quarter':
      return device === 'rws' ? weeksOfQuarter(start) : daysOfQuarter(start, device, coarse)
  }
}

/** Index of the interval that contains a local time, or -1. The intervals must be in order. */
export function findIntervalIndexForLocalTime(
  intervals: readonly ChartIntervalTimeRange[],
  moment: LocalDateTime,
): number {
  const at = clockMs(moment)
  let low = 0
  let high = intervals.length
  while (low < high) {
    const middle = (low + high) >> 1
    if ((intervals[middle]?.endMs ?? 0) <= at) low = middle + 1
    else high = middle
  }
  const found = intervals[low]
  return found && found.startMs <= at ? low : -1
}

/**
 * Like `findIntervalIndexForLocalTime`, for a time from the server. If the time is invalid, returns -1 instead of
 * throwing.
 */
export function findIntervalIndexForServerTime(
  intervals: readonly ChartIntervalTimeRange[],
  time: string | undefined,
): number {
  try {
    const moment = parseCameraLocal(time)
    return moment ? findIntervalIndexForLocalTime(intervals, moment) : -1
  } catch {
    return -1
  }
}

function clockMs({ year, month, day, hour, minute, second, millisecond }: LocalDateTime): number {
  return Date.UTC(year, month - 1, day, hour, minute, second, millisecond)
}

function midnight(day: Temporal.PlainDate): number {
  return clockMs(day.toPlainDateTime())
}

function steps(first: Temporal.PlainDate, count: number, stepMs: number): ChartIntervalTimeRange[] {
  const start = midnight(first)
  return Array.from(
    { length: count },
    (_, at) => new ChartIntervalTimeRange(start + at * stepMs, start + (at + 1) * stepMs),
  )
}

/** Splits the days from `first` to the end of the month into intervals of `days` days. The last one may be shorter. */
function restOfMonth(first: Temporal.PlainDate, days: number): ChartIntervalTimeRange[] {
  const daysLeft = first.daysInMonth - first.day + 1
  const end = midnight(first) + daysLeft * dayMs
  return steps(first, Math.ceil(daysLeft / days), days * dayMs).map(
    ({ startMs, endMs }) => new ChartIntervalTimeRange(startMs, Math.min(endMs, end)),
  )
}

function daysOfQuarter(
  start: Temporal.PlainDate,
  device: 'camera' | 'feeder',
  coarse: boolean,
): ChartIntervalTimeRange[] {
  const month = getFirstDayOfMonth(start)
  return [start, month.add({ months: 1 }), month.add({ months: 2 })].flatMap(first => {
    if (device === 'feeder') return restOfMonth(first, 1)
    return coarse ? halvesOfMonth(first) : restOfMonth(first, 4)
  })
}

function halvesOfMonth(first: Temporal.PlainDate): ChartIntervalTimeRange[] {
  const start = midnight(first)
  const middle = midnight(getFirstDayOfMonth(first)) + Math.trunc(first.daysInMonth / 2) * dayMs
  const end = midnight(getFirstDayOfMonth(first).add({ months: 1 }))
  return start < middle
    ? [new ChartIntervalTimeRange(start, middle), new ChartIntervalTimeRange(middle, end)]
    : [new ChartIntervalTimeRange(start, end)]
}

/** Whole weeks, from the Monday on or before `start` to the end of the third month. */
function weeksOfQuarter(start: Temporal.PlainDate): ChartIntervalTimeRange[] {
  const monday = startOfWeek(start)
  const days = countDaysBetween(monday, getFirstDayOfMonth(start).add({ months: 3 }))
  return steps(monday, Math.ceil(days / 7), 7 * dayMs)
}
