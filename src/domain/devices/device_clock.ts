import { getTimes } from 'suncalc'
import { AppLogger } from '../../diagnostics/app_logger'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { SunPosition } from '../../models/feeders/dawn_or_dusk'
import { hasValidLocation } from '../../models/location_coordinates'

// Devices use the time zone and the sun times of their own location. So "today" and "now" depend on the device, not on
// the phone.

type DeviceLocation = Pick<AppCameraModel, 'timezone' | 'lat' | 'lon'>

const unknownZones = new Set<string>()

/** Returns the device's time zone. If it's missing or invalid, returns the phone's time zone. */
export function getDeviceTimeZone({ timezone }: Pick<DeviceLocation, 'timezone'>): string {
  if (timezone && !unknownZones.has(timezone)) {
    try {
      Temporal.Now.zonedDateTimeISO(timezone)
      return timezone
    } catch {
      unknownZones.add(timezone)
      AppLogger.w(`Unknown time zone of a device: ${timezone}`)
    }
  }
  return Temporal.Now.timeZoneId()
}

export const getCurrentDeviceTime = (
  device: Pick<DeviceLocation, 'timezone'>,
  nowMs = Date.now(),
): Temporal.ZonedDateTime => Temporal.Instant.fromEpochMilliseconds(nowMs).toZonedDateTimeISO(getDeviceTimeZone(device))

/**
 * Returns when the sun reaches a position at the device's location, for example the time of sunrise. The time is
 * approximate: only the server knows the exact minute at which a feeder feeds. Undefined if the device has no location,
 * or if the sun doesn't reach the position on that day.
 */
export function getDawnOrDuskTime(
  position: SunPosition,
  device: DeviceLocation,
  day = getCurrentDeviceTime(device).toPlainDate(),
) {
  const { lat = 0, lon = 0 } = device
  if (!hasValidLocation(device)) return undefined
  const zone = getDeviceTimeZone(device)
  // Use noon for the calculation: with midnight, `getTimes` could return the times of the day before.
  const noon = day.toZonedDateTime({ timeZone: zone, plainTime: '12:00' })
  const at = getTimes(new Date(noon.epochMilliseconds), lat, lon)[position]
  return at ? Temporal.Instant.fromEpochMilliseconds(at.getTime()).toZonedDateTimeISO(zone).toPlainTime() : undefined
}
