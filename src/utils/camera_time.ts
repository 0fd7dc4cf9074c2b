/**
 * A moment, with the clock of the camera that stamped it. A camera keeps its own time zone, which need not be the
 * phone's, and people want to read when it was there.
 */
export interface CameraTime {
  readonly epochMs: number
  /** How far the camera's clock is ahead of UTC. */
  readonly offsetMs: number
}

export interface CalendarDay {
  readonly year: number
  /** 1 to 12. */
  readonly month: number
  readonly day: number
}

/**
 * What a clock on the wall shows, without saying where the wall is. Lists make thousands of these, so they are plain
 * records. For calendar arithmetic `Temporal.PlainDateTime.from(wallClock)` takes one as it is.
 */
export interface WallClock extends CalendarDay {
  readonly hour: number
  readonly minute: number
  readonly second: number
  readonly millisecond: number
}

const minuteMs = 60_000
const timeAndOffset = /T[\d:.]+(Z|([+-])(\d\d):(\d\d))?$/

/** Reads a time of the cloud: "2024-05-01T10:30:00-05:00". One without an offset is UTC. Throws on anything else. */
export function fromIso8601(text: string): CameraTime
export function fromIso8601(text: string | undefined): CameraTime | undefined
export function fromIso8601(text: string | undefined): CameraTime | undefined {
  if (text === undefined) return undefined
  const match = timeAndOffset.exec(text)
  const [, zone, sign, hours, minutes] = match ?? []
  // Left alone, a text without an offset would be read by the phone's clock.
  const epochMs = Date.parse(zone ? text : `${text}Z`)
  if (!match || Number.isNaN(epochMs)) throw new RangeError(`Not a time: "${text}"`)
  if (!sign) return { epochMs, offsetMs: 0 }
  const offsetMs = (Number(hours) * 60 + Number(minutes)) * minuteMs
  return { epochMs, offsetMs: sign === '-' ? -offsetMs : offsetMs }
}

/** Writes a time as the cloud wants it, with the camera's own offset: "2024-05-01T10:30:00.000-05:00". */
export function toIso8601({ epochMs, offsetMs }: CameraTime): string {
  const wall = new Date(epochMs + offsetMs).toISOString().slice(0, -1)
  const offset = new Date(Math.abs(offsetMs)).toISOString().slice(11, 16)
  return `${wall}${offsetMs < 0 ? '-' : '+'}${offset}`
}

/** A moment by the phone's clock. */
export function fromMillisecondsSinceEpoch(epochMs: number): CameraTime {
  return { epochMs, offsetMs: -new Date(epochMs).getTimezoneOffset() * minuteMs }
}

/** What the camera's clock showed at that moment. */
export function localDateTime({ epochMs, offsetMs }: CameraTime): WallClock {
  // Moved by the offset, the UTC fields are the camera's.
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

/** What the camera's clock showed at a time that the cloud wrote. */
export function parseCameraLocal(text: string): WallClock
export function parseCameraLocal(text: string | undefined): WallClock | undefined
export function parseCameraLocal(text: string | undefined): WallClock | undefined {
  return text === undefined ? undefined : localDateTime(fromIso8601(text))
}

/** Midnight where a device stands, for questions about its days. Throws when the zone is unknown. */
export function startOfDayIn(zone: string, day: Temporal.PlainDate): CameraTime {
  const start = day.toZonedDateTime(zone)
  return { epochMs: start.epochMilliseconds, offsetMs: start.offsetNanoseconds / 1_000_000 }
}

/** A clock's reading as the cloud takes it where the zone doesn't matter: as though the clock stood in UTC. */
export function withoutZone(wall: Temporal.PlainDateTime): CameraTime {
  return { epochMs: wall.toZonedDateTime('UTC').epochMilliseconds, offsetMs: 0 }
}

/** What the phone's clock shows now. */
export function phoneWallClock(): WallClock {
  return localDateTime(fromMillisecondsSinceEpoch(Date.now()))
}
