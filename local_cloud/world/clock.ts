export const minuteMs = 60_000
export const hourMs = 60 * minuteMs
export const dayMs = 24 * hourMs

const formats = new Map<string, Intl.DateTimeFormat>()
const offsets = new Map<string, Map<number, number>>()

/** Returns the offset of a time zone from UTC in milliseconds. Cached for each day, because `Intl` is slow. */
function offsetOf(zone: string, at: number): number {
  const day = Math.floor(at / dayMs)
  const byDay = offsets.get(zone) ?? new Map<number, number>()
  offsets.set(zone, byDay)
  const cached = byDay.get(day)
  if (cached !== undefined) return cached
  const offset = lookUpOffset(zone, day * dayMs)
  // Not cached for days on which the clocks change: the offset depends on the time.
  if (offset !== lookUpOffset(zone, (day + 1) * dayMs)) return lookUpOffset(zone, at)
  byDay.set(day, offset)
  return offset
}

function lookUpOffset(zone: string, at: number): number {
  const format = formats.get(zone) ?? new Intl.DateTimeFormat('en-US', { timeZone: zone, timeZoneName: 'longOffset' })
  formats.set(zone, format)
  const text = format.formatToParts(at).find(({ type }) => type === 'timeZoneName')?.value ?? ''
  const [, sign, hours, minutes] = /GMT([+-])(\d\d):(\d\d)/.exec(text) ?? []
  return (sign === '-' ? -1 : 1) * (Number(hours ?? 0) * hourMs + Number(minutes ?? 0) * minuteMs)
}

/**
 * Converts a timestamp to the local time of a time zone. The result is a timestamp whose date and time in UTC are the
 * local ones.
 */
export const wallClock = (at: number, zone: string): number => at + offsetOf(zone, at)

/** Converts a local time, as returned by `wallClock`, back to a timestamp. */
export const instantAt = (wall: number, zone: string): number => wall - offsetOf(zone, wall - offsetOf(zone, wall))

/** Formats a timestamp in a time zone, as in "2026-11-05T18:22:00.159-06:00". */
export function isoIn(zone: string, at: number): string {
  const offset = offsetOf(zone, at)
  const minutes = Math.abs(offset) / minuteMs
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  const zoneText = `${offset < 0 ? '-' : '+'}${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`
  return new Date(at + offset).toISOString().replace('Z', zoneText)
}

const knownNewMoon = Date.UTC(2000, 0, 6, 18, 14)

/** Returns the moon phase in eighths of its cycle: 0 new, 2 first quarter, 4 full, 6 last quarter. */
export const moonPhaseAt = (at: number): number => Math.round(((at - knownNewMoon) / (29.530588 * dayMs)) * 8) % 8
