/*
 * Turns a camera and its settings into property records for analytics events. The general settings
 * record builds on the hardware record and keeps its keys when a value is missing, with an empty
 * string in its place, whereas the feeder record drops such keys. Nothing here sends an event or
 * changes its arguments.
 */
import type { SettingsModel } from '../../domain/devices/settings/settings_model'
import { timeZoneOf } from '../../domain/devices/settings/time_zone'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceInfoProperties } from '../../models/camera/device_analytics'
import type { Model } from '../../models/camera/product_model_and_device_type'
import { padToTwoDigits, type TimeOfDay } from '../../utils/date_formats'

/**
 * Puts the type before the member: 'Sensitivity' and 'high' give 'Sensitivity.high'.
 */
const enumText = (type: string, member: string | undefined) => (member === undefined ? '' : `${type}.${member}`)
/**
 * 7:05 gives 'TimeOfDay(07:05)'. Midnight isn't mistaken for a missing time, because only
 * undefined gives the empty string.
 */
const timeOfDayText = (time: TimeOfDay | undefined) =>
  time === undefined ? '' : `TimeOfDay(${padToTwoDigits(time.hour)}:${padToTwoDigits(time.minute)})`

/**
 * The properties are picked by name, so one that is added to deviceInfoProperties doesn't appear
 * here until it is listed.
 */
export function getDeviceHardwareAnalyticsProperties(camera: AppCameraModel | undefined) {
  const info = deviceInfoProperties(camera)
  return {
    Model: info.Model,
    'Device Type': info['Device Type'],
    'Device IMEI': info['Device IMEI'],
    'Device Battery level': info['Device Battery level'],
    'Storage Level': info['Storage Level'],
    'Solar Battery Level': info['Solar Battery Level'],
    'Camera S/W version': info['Camera S/W version'],
    'Subscription Status': camera?.subscription?.subscriptionStatus ?? '',
  }
}

/**
 * The `??` operator replaces only null and undefined, so a switch that is off is reported as false
 * and a 0 stays 0. Operating hours and location keep their nested shape even if their parts are
 * empty strings.
 */
export function settingsAnalyticsProperties(
  camera: AppCameraModel | undefined,
  settings: SettingsModel | undefined = {},
) {
  return {
    ...getDeviceHardwareAnalyticsProperties(camera),
    'User Type': camera?.isForeign ? 'Sharer' : 'Owner',
    Name: camera?.name ?? '',
    'Upload Frequency': settings.uploadFrequency ?? '',
    'Upload Time': timeOfDayText(settings.uploadTime),
    Mode: settings.captureMode ?? '',
    'Photo Resolution': enumText('PhotoResolution', settings.photoResolution),
    'Photo Burst': settings.photoBurst ?? '',
    'PIR Delay': settings.photoDelay ?? '',
    'PIR Sensitivity': enumText('Sensitivity', settings.sensitivity),
    'Reduce Blur': settings.reduceBlur ?? '',
    'On Demand': camera?.onDemandState ?? '',
    'DVR Mode': settings.dvrMode ?? '',
    'Information Bar': settings.informationBar ?? '',
    'Format Card': settings.sdFormatRequired ?? '',
    'Time Zone': (camera?.timezone && timeZoneOf(camera.timezone)) || '',
    'Time Format': settings.timeFormat ?? '',
    'Operating Hours': { Start: timeOfDayText(settings.operatingStart), End: timeOfDayText(settings.operatingEnd) },
    'Lat/Long': { Latitude: camera?.lat ?? '', Longitude: camera?.lon ?? '' },
    Temperature: settings.temperatureUnits ?? '',
    'Battery level': camera?.battery ?? '',
    Carrier: camera?.carrier ?? '',
    'Camera Direction': camera?.rotateAngle ?? '',
    'Video Length': settings.videoLength ?? '',
  }
}

/**
 * Gives null for 'other', the one model that isn't a number.
 */
export const getDeviceModelNumber = (model: Model): number | null => (model === 'other' ? null : model)

/**
 * Keyed by the duration of the subscription. Any other duration finds nothing, so the level is
 * omitted.
 */
const planLevels = new Map([
  [1, 'Monthly'],
  [12, 'Yearly'],
])

interface FeederChoice {
  readonly 'Hopper Capacity Selected'?: number
  readonly 'Selected Battery Type'?: string
}

/** Analytics properties for changes of a feeder's settings. Unknown values are omitted. */
export function getFeederSettingsAnalyticsProperties(
  camera: AppCameraModel,
  settings: SettingsModel,
  chosen: FeederChoice = {},
) {
  // Without a subscription the lookup uses 0, which planLevels doesn't contain, so the level is
  // undefined. The chosen values come last and would win over an equal key.
  const all = {
    'Subscription Level': planLevels.get(camera.subscription?.duration ?? 0),
    'Device Name': camera.name,
    'Device SW Update': camera.firmware,
    'Feed Type': settings.feedingType,
    'Time Zone': camera.timezone,
    'Time Format': settings.timeFormat,
    'Device Location Latitude': camera.lat,
    'Device Location Longitude': camera.lon,
    ...chosen,
  }
  // Drops only undefined. A null, 0, false or empty string stays in the record.
  return Object.fromEntries(Object.entries(all).filter(([, value]) => value !== undefined))
}
