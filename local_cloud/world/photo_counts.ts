import { dayMs, hourMs, instantAt, isoIn, minuteMs, wallClock } from './clock'
import type { Device } from './device'
import type { Media } from './media'
import { directionAt, moonPhases, weatherAt } from './media_json'
import { sunTimesAt } from './sky'

// Counts photos and videos by time, weather, sun, moon, direction and tags, as the charts and the heat map need it.

/**
 * Returns the direction in which the camera saw something. For 360° panoramas, this can be any direction. Otherwise,
 * it's always the direction that the camera faces.
 */
function directionOf({ device, takenAt, type }: Media): string {
  const angle = type === 'Panoramic360' ? Math.floor(takenAt / minuteMs) * 157.5 : (device.rotateAngle ?? 0)
  return directionAt(angle) ?? 'unknown'
}

const sunHours = new Map<string, readonly [rise: number, set: number]>()

/** Returns sunrise and sunset at the camera, in milliseconds after midnight of its local time. */
function sunOf(wall: number, at: number, device: Device): readonly [rise: number, set: number] {
  const { id, latitude: lat, longitude: lon, timezone: zone } = device
  const key = `${id} ${Math.floor(wall / dayMs)}`
  const cached = sunHours.get(key)
  if (cached) return cached
  const { sunrise = 0, sunset = 0 } = sunTimesAt(at, { lat, lon, zone })
  const hours = [wallClock(sunrise, zone) % dayMs, wallClock(sunset, zone) % dayMs] as const
  sunHours.set(key, hours)
  return hours
}

function sunPhaseOf({ takenAt, device }: Media): string {
  const wall = wallClock(takenAt, device.timezone)
  const [rise, set] = sunOf(wall, takenAt, device)
  const clock = wall % dayMs
  if (Math.abs(clock - rise) < hourMs) return 'Dawn'
  if (Math.abs(clock - set) < hourMs) return 'Dusk'
  return clock > rise && clock < set ? 'Daytime' : 'Night'
}

const valuesOf = {
  SunPhase: media => [sunPhaseOf(media)],
  MoonPhase: ({ scene }) => [moonPhases[scene.moonPhase] ?? ''],
  Direction: media => [directionOf(media)],
  // The wind direction is in degrees, unlike the camera's direction.
  WindDirection: ({ takenAt }) => [String(weatherAt(takenAt).windDirection)],
  AirPressure: ({ takenAt }) => [String(weatherAt(takenAt).pressure)],
  Tags: ({ tags }) => tags,
  Temperature: ({ scene }) => [String(scene.temperatureF)],
} as const satisfies Readonly<Record<string, (media: Media) => readonly string[]>>

const isAggregation = (name: string): name is keyof typeof valuesOf => name in valuesOf

function countValues(values: readonly string[]) {
  const counts = new Map<string, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return [...counts]
}

function countByTime(media: readonly Media[], stepMs: number) {
  const starts = media.map(({ takenAt, device: { timezone } }) => {
    const wall = wallClock(takenAt, timezone)
    return isoIn(timezone, instantAt(wall - (wall % stepMs), timezone))
  })
  return countValues(starts)
    .sort(([one], [other]) => one.localeCompare(other))
    .map(([startDate, count]) => ({ startDate, endDate: null, value: null, count }))
}

/**
 * Counts photos and videos by a property, such as their tags. The highest count comes first. With the aggregation
 * "PerDay", counts them by hour or day, in the order of time. Returns undefined for an unknown aggregation.
 */
export function countsOf(media: readonly Media[], aggregation: string, granularity: unknown = 'd') {
  if (aggregation === 'PerDay') return countByTime(media, granularity === 'h' ? hourMs : dayMs)
  if (!isAggregation(aggregation)) return undefined
  return countValues(media.flatMap(valuesOf[aggregation]))
    .sort(([, one], [, other]) => other - one)
    .map(([value, count]) => ({ value, count, startDate: null, endDate: null }))
}
