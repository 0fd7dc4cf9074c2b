import type { SettingsModel } from '../../domain/devices/settings/settings_model'
import { timeZoneOf } from '../../domain/devices/settings/time_zone'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import type { Model } from '../../models/camera/camera_type'
import { deviceInfoProperties } from '../../models/camera/device_analytics'
import { type TimeOfDay, twoDigits } from '../../utils/date_formats'

const typed = (type: string, member: string | undefined) => (member === undefined ? '' : `${type}.${member}`)
const clock = (time: TimeOfDay | undefined) =>
  time === undefined ? '' : `TimeOfDay(${twoDigits(time.hour)}:${twoDigits(time.minute)})`

function hardwareProperties(camera: AppCameraModel | undefined) {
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

/** How reports describe a device and what it is set to. */
export function settingsAnalyticsProperties(
  camera: AppCameraModel | undefined,
  settings: SettingsModel | undefined = {},
) {
  return {
    ...hardwareProperties(camera),
    'User Type': camera?.isForeign ? 'Sharer' : 'Owner',
    Name: camera?.name ?? '',
    'Upload Frequency': settings.uploadFrequency ?? '',
    'Upload Time': clock(settings.uploadTime),
    Mode: settings.captureMode ?? '',
    'Photo Resolution': typed('PhotoResolution', settings.photoResolution),
    'Photo Burst': settings.photoBurst ?? '',
    'PIR Delay': settings.photoDelay ?? '',
    'PIR Sensitivity': typed('Sensitivity', settings.sensitivity),
    'Reduce Blur': settings.reduceBlur ?? '',
    'On Demand': camera?.onDemandState ?? '',
    'DVR Mode': settings.dvrMode ?? '',
    'Information Bar': settings.informationBar ?? '',
    'Format Card': settings.sdFormatRequired ?? '',
    'Time Zone': (camera?.timezone && timeZoneOf(camera.timezone)) || '',
    'Time Format': settings.timeFormat ?? '',
    'Operating Hours': { Start: clock(settings.operatingStart), End: clock(settings.operatingEnd) },
    'Lat/Long': { Latitude: camera?.lat ?? '', Longitude: camera?.lon ?? '' },
    Temperature: settings.temperatureUnits ?? '',
    'Battery level': camera?.battery ?? '',
    Carrier: camera?.carrier ?? '',
    'Camera Direction': camera?.rotateAngle ?? '',
    'Video Length': settings.videoLength ?? '',
  }
}

const numberOf = (model: Model): number | null => (model === 'other' ? null : model)

/** The same when a setting is copied to other cameras. */
export const multicamAnalyticsProperties = (
  camera: AppCameraModel,
  settings: SettingsModel,
  targets: readonly Model[],
) => ({
  ...settingsAnalyticsProperties(camera, settings),
  'Source Device Model ID': numberOf(camera.model) ?? '',
  'Target Device Model ID': targets.map(numberOf),
})

/** How reports describe a device among the others: its groups, and who else sees it. */
export const accessAnalyticsProperties = (
  camera: AppCameraModel,
  groups: readonly CameraGroupModel[],
  action: 'Groups' | 'Shared Access' | '' = '',
) => ({
  Action: action,
  ...hardwareProperties(camera),
  Groups: groups.filter(({ devices }) => devices.includes(camera.id)).map(({ name }) => name),
  'Shared Access': camera.sharedWith,
})

const planLevels = new Map([
  [1, 'Monthly'],
  [12, 'Yearly'],
])

interface FeederChoice {
  readonly 'Hopper Capacity Selected'?: number
  readonly 'Selected Battery Type'?: string
}

/** How reports describe what the owner of a feeder chooses. What isn't known is left out. */
export function feederChoiceProperties(camera: AppCameraModel, settings: SettingsModel, chosen: FeederChoice = {}) {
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
  return Object.fromEntries(Object.entries(all).filter(([, value]) => value !== undefined))
}
