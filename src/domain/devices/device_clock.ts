import { getTimes } from 'suncalc'
import { AppLogger } from '../../diagnostics/app_logger'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { SunPosition } from '../../models/feeders/feeder_program'
import { hasValidLocation } from '../../models/location_coordinates'

// A device works by the clock, and by the sun, of the place where it stands. So "today" and "now" are its own, wherever
// the phone is.

type Standing = Pick<AppCameraModel, 'timezone' | 'lat' | 'lon'>

const strangeZones = new Set<string>()

/** The phone's, where the cloud names none that the phone knows. */
export function zoneOf({ timezone }: Pick<Standing, 'timezone'>): string {
  if (timezone && !strangeZones.has(timezone)) {
    try {
      Temporal.Now.zonedDateTimeISO(timezone)
      return timezone
    } catch {
      strangeZones.add(timezone)
      AppLogger.w(`A device stands in a time zone that this phone doesn't know: ${timezone}`)
    }
  }
  return Temporal.Now.timeZoneId()
}

export const clockOf = (device: Pick<Standing, 'timezone'>, nowMs = Date.now()): Temporal.ZonedDateTime =>
  Temporal.Instant.fromEpochMilliseconds(nowMs).toZonedDateTimeISO(zoneOf(device))

/**
 * When it gets light or dark where the device stands: about so, since only the cloud knows the minute that it feeds at.
 * Undefined where nobody has placed it, and where the sun doesn't go down far enough.
 */
export function sunTime(position: SunPosition, device: Standing, day = clockOf(device).toPlainDate()) {
  const { lat = 0, lon = 0 } = device
  if (!hasValidLocation(device)) return undefined
  const zone = zoneOf(device)
  // Midnight may lie on the day before by the sun.
  const noon = day.toZonedDateTime({ timeZone: zone, plainTime: '12:00' })
  const at = getTimes(new Date(noon.epochMilliseconds), lat, lon)[position]
  return at ? Temporal.Instant.fromEpochMilliseconds(at.getTime()).toZonedDateTimeISO(zone).toPlainTime() : undefined
}
