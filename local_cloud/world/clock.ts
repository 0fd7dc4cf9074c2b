export const minuteMs = 60_000
export const hourMs = 60 * minuteMs
export const dayMs = 24 * hourMs

const formats = new Map<string, Intl.DateTimeFormat>()
const offsets = new Map<string, Map<number, number>>()

/** Milliseconds that a zone's clocks are ahead of UTC. Asking the platform is slow, so a day is asked for once. */
function offsetOf(zone: string, at: number): number {
  const day = Math.floor(at / dayMs)
  const ofZone = offsets.get(zone) ?? new Map<number, number>()
  offsets.set(zone, ofZone)
  const known = ofZone.get(day)
  if (known !== undefined) return known
  const offset = lookUpOffset(zone, day * dayMs)
  // On the two days a year when the clocks change, each moment counts.
  if (offset !== lookUpOffset(zone, (day + 1) * dayMs)) return lookUpOffset(zone, at)
  ofZone.set(day, offset)
  return offset
}

function lookUpOffset(zone: string, at: number): number {
  const format = formats.get(zone) ?? new Intl.DateTimeFormat('en-US', { timeZone: zone, timeZoneName: 'longOffset' })
  formats.set(zone, format)
  const text = format.formatToParts(at).find(({ type }) => type === 'timeZoneName')?.value ?? ''
  const [, sign, hours, minutes] = /GMT([+-])(\d\d):(\d\d)/.exec(text) ?? []
  return (sign === '-' ? -1 : 1) * (Number(hours ?? 0) * hourMs + Number(minutes ?? 0) * minuteMs)
}

/** What the clocks of a zone show, as if it were UTC. */
export const wallClock = (at: number, zone: string): number => at + offsetOf(zone, at)

/** When the clocks of a zone show that. */
export const instantAt = (wall: number, zone: string): number => wall - offsetOf(zone, wall - offsetOf(zone, wall))

/** As in "2026-11-05T18:22:00.159-06:00". */
export function isoIn(zone: string, at: number): string {
  const offset = offsetOf(zone, at)
  const minutes = Math.abs(offset) / minuteMs
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  const zoneText = `${offset < 0 ? '-' : '+'}${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`
  return new Date(at + offset).toISOString().replace('Z', zoneText)
}

const someNewMoon = Date.UTC(2000, 0, 6, 18, 14)

/** Eighths of the moon's way: 0 new, 2 first quarter, 4 full, 6 last quarter. */
export const moonPhaseAt = (at: number): number => Math.round(((at - someNewMoon) / (29.530588 * dayMs)) * 8) % 8
