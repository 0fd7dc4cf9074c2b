import { padToTwoDigits, type TimeOfDay } from './date_formats'
import { dateAndMeasurementTexts } from './format_texts'

// Formats of times and numbers in device settings, for the server and for users.

/** Formats seconds as minutes and seconds: "01:15". There are no hours: an hour is "60:00". */
export function formatMinutesSeconds(seconds: number): string {
  return minutesAndSeconds(seconds).join(':')
}

/** Formats seconds for users: "1 min 15 s", "5 s", "2 min". */
export function formatDelay(seconds: number): string {
  const [minutes, rest] = minutesAndSeconds(seconds).map(Number)
  const parts = [
    minutes && dateAndMeasurementTexts.minutes(minutes),
    (rest || !minutes) && dateAndMeasurementTexts.seconds(rest ?? 0),
  ]
  return parts.filter(Boolean).join(' ')
}

/** Parses "01:15" into seconds. */
export function parseMinutesSeconds(text: string): number {
  const [minutes, seconds] = twoNumbers(text)
  return minutes * 60 + seconds
}

/** Formats a time of day in device settings: "09:05". */
export function serializeTimeOfDay({ hour, minute }: TimeOfDay): string {
  return `${padToTwoDigits(hour)}:${padToTwoDigits(minute)}`
}

export function parseTimeOfDay(text: string): TimeOfDay {
  const [hour, minute] = twoNumbers(text)
  return { hour, minute }
}

/**
 * Cleans the input of a number field: commas become points, and spaces are removed. If the result isn't a number,
 * returns the previous text.
 */
export function decimalInputFilter(previous: string, typed: string): string {
  const cleaned = typed.replace(/\s+/g, '').replaceAll(',', '.')
  return /^[+-]?\d*(\.\d*)?$/.test(cleaned) ? cleaned : previous
}

export function formatCoordinate(degrees: number): string {
  return degrees.toFixed(6)
}

function minutesAndSeconds(seconds: number): [string, string] {
  const whole = Math.max(0, Math.trunc(seconds))
  return [padToTwoDigits(Math.trunc(whole / 60)), padToTwoDigits(whole % 60)]
}

/**
 * Parses two numbers that are separated by a colon. Invalid numbers count as 0, so that one invalid setting doesn't
 * hide the others.
 */
function twoNumbers(text: string): [number, number] {
  const [first = '', second] = text.split(':')
  if (second === undefined) throw new RangeError(`Not two numbers: "${text}"`)
  return [Number.parseInt(first, 10) || 0, Number.parseInt(second, 10) || 0]
}
