import { padToTwoDigits } from '../../utils/date_formats'

export type ClockDialMode = 'hour' | 'minute'

/** Position on the dial relative to its center, as a share of its radius: x to the right, y down. */
interface DialPoint {
  readonly x: number
  readonly y: number
}

/**
 * Radii of the two rings of numbers, as a share of the dial's radius. In the 24-hour format, the inner ring shows the
 * afternoon hours.
 */
const outerRing = 0.79
const innerRing = 0.5

/** Returns the time at a position on the dial. A tap selects one of the numbers, a drag any minute. */
export function getTimeAtDialPosition(
  { x, y }: DialPoint,
  mode: ClockDialMode,
  touch: 'tap' | 'drag',
  use12HourFormat: boolean,
  time: Temporal.PlainTime,
): Temporal.PlainTime {
  const turn = (Math.atan2(x, -y) / (2 * Math.PI) + 1) % 1
  const twelfth = Math.round(turn * 12) % 12
  if (mode === 'minute') return time.with({ minute: touch === 'tap' ? twelfth * 5 : Math.round(turn * 60) % 60 })
  const isInner = Math.hypot(x, y) < (outerRing + innerRing) / 2
  const isAfternoon = use12HourFormat ? time.hour >= 12 : isInner
  return time.with({ hour: twelfth + (isAfternoon ? 12 : 0) })
}

/** Returns the length of the hand, and its rotation from the top as a fraction of a full turn. */
export function getClockHandPosition(
  time: Temporal.PlainTime,
  mode: ClockDialMode,
  use12HourFormat: boolean,
): { turn: number; reach: number } {
  if (mode === 'minute') return { turn: time.minute / 60, reach: outerRing }
  return { turn: (time.hour % 12) / 12, reach: use12HourFormat || time.hour < 12 ? outerRing : innerRing }
}

export interface ClockDialLabel {
  readonly text: string
  readonly turn: number
  readonly reach: number
}

export function getClockDialLabels(mode: ClockDialMode, use12HourFormat: boolean): readonly ClockDialLabel[] {
  const ring = (reach: number, text: (twelfth: number) => string | number) =>
    Array.from({ length: 12 }, (_, twelfth) => ({ text: `${text(twelfth)}`, turn: twelfth / 12, reach }))
  if (mode === 'minute') return ring(outerRing, twelfth => padToTwoDigits(twelfth * 5))
  if (use12HourFormat) return ring(outerRing, twelfth => twelfth || 12)
  return [...ring(outerRing, twelfth => twelfth || '00'), ...ring(innerRing, twelfth => twelfth + 12)]
}

export function formatClockDialHour({ hour }: Temporal.PlainTime, use12HourFormat: boolean): string {
  return use12HourFormat ? `${hour % 12 || 12}` : padToTwoDigits(hour)
}

/** Returns the time with the typed hour or minute, or undefined if that isn't valid. */
export function applyTypedHourOrMinute(
  typed: string,
  mode: ClockDialMode,
  use12HourFormat: boolean,
  time: Temporal.PlainTime,
): Temporal.PlainTime | undefined {
  if (!/^\d{1,2}$/.test(typed)) return undefined
  const value = Number(typed)
  if (mode === 'minute') return value < 60 ? time.with({ minute: value }) : undefined
  if (!use12HourFormat) return value < 24 ? time.with({ hour: value }) : undefined
  return value >= 1 && value <= 12 ? time.with({ hour: (value % 12) + (time.hour < 12 ? 0 : 12) }) : undefined
}
