/**
 * A time with a UTC offset. For photos, it's the offset of the camera, so that they show the time at the camera, not at
 * the phone.
 */
export interface TimeWithUtcOffset {
  readonly epochMs: number
  readonly offsetMs: number
}

export interface CalendarDay {
  readonly year: number
  /** Month from 1 to 12, unlike in `Date`. */
  readonly month: number
  readonly day: number
}

/**
 * Local date and time without a time zone. A plain object instead of a `Temporal.PlainDateTime`, since lists create
 * thousands of them. `Temporal.PlainDateTime.from(wallClock)` converts it for calculations.
 */
export interface LocalDateTime extends CalendarDay {
  readonly hour: number
  readonly minute: number
  readonly second: number
  readonly millisecond: number
}

const minuteMs = 60_000
const timeAndOffset = /T[\d:.]+(Z|([+-])(\d\d):(\d\d))?$/

/** Parses a time from the server: "2024-05-01T10:30:00-05:00". Without an offset it's UTC. Throws if it's invalid. */
export function fromIso8601(text: string): TimeWithUtcOffset
export function fromIso8601(text: string | undefined): TimeWithUtcOffset | undefined
export function fromIso8601(text: string | undefined): TimeWithUtcOffset | undefined {
  if (text === undefined) return undefined
  const match = timeAndOffset.exec(text)
  const [, zone, sign, hours, minutes] = match ?? []
  // Without the "Z", a string without an offset would be read in the phone's time zone.
  const epochMs = Date.parse(zone ? text : `${text}Z`)
  if (!match || Number.isNaN(epochMs)) throw new RangeError(`Not a time: "${text}"`)
  if (!sign) return { epochMs, offsetMs: 0 }
  const offsetMs = (Number(hours) * 60 + Number(minutes)) * minuteMs
  return { epochMs, offsetMs: sign === '-' ? -offsetMs : offsetMs }
}

/** Formats a time for the server, with the camera's offset: "2024-05-01T10:30:00.000-05:00". */
export function formatIso8601({ epochMs, offsetMs }: TimeWithUtcOffset): string {
  const wall = new Date(epochMs + offsetMs).toISOString().slice(0, -1)
  const offset = new Date(Math.abs(offsetMs)).toISOString().slice(11, 16)
  return `${wall}${offsetMs < 0 ? '-' : '+'}${offset}`
}

/** Returns a time with the UTC offset of the phone. */
export function fromMillisecondsSinceEpoch(epochMs: number): TimeWithUtcOffset {
  return { epochMs, offsetMs: -new Date(epochMs).getTimezoneOffset() * minuteMs }
}

export function localDateTime({ epochMs, offsetMs }: TimeWithUtcOffset): LocalDateTime {
  // After shifting by the offset, the UTC fields contain the camera's local time.
  const shifted = new Date(epochMs + offsetMs)
  return {
    year: shifted.getUTCFullYear(),
    month: shifted.getUTCMonth() + 1,
    day: shifted.getUTCDate(),
    hour: shifted.getUTCHours(),
    minute: shifted.getUTCMinutes(),
    second: shifted.getUTCSeconds(),
    millisecond: shifted.getUTCMilliseconds(),
  }
}

/** Parses a time from the server into the camera's local time. */
export function parseCameraLocal(text: string): LocalDateTime
export function parseCameraLocal(text: string | undefined): LocalDateTime | undefined
export function parseCameraLocal(text: string | undefined): LocalDateTime | undefined {
  return text === undefined ? undefined : localDateTime(fromIso8601(text))
}

/** Returns midnight in a device's time zone, for requests about its days. Throws if the time zone is unknown. */
export function getStartOfDayInTimeZone(zone: string, day: Temporal.PlainDate): TimeWithUtcOffset {
  const start = day.toZonedDateTime(zone)
  return { epochMs: start.epochMilliseconds, offsetMs: start.offsetNanoseconds / 1_000_000 }
}

/** Returns a local time as if it were in UTC, for requests that ignore the time zone. */
export function treatLocalTimeAsUtc(wall: Temporal.PlainDateTime): TimeWithUtcOffset {
  return { epochMs: wall.toZonedDateTime('UTC').epochMilliseconds, offsetMs: 0 }
}

export function getCurrentPhoneDateTime(): LocalDateTime {
  return localDateTime(fromMillisecondsSinceEpoch(Date.now()))
}
