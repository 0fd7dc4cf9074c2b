import type { OnboardModel } from '../../../cloud/api_calls/onboarding'
import { getDefaultDeviceSettings, settingFactoryOf } from '../../../domain/devices/settings/setting_factory'
import {
  type BatteryType,
  type SettingsModel,
  serializeDeviceSettings,
} from '../../../domain/devices/settings/settings_model'
import { findTimeZoneMatchingPhone } from '../../../domain/devices/settings/time_zone'
import type { ActivationModel } from '../../../models/camera/device_activation_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { Carrier } from '../../../models/camera/sim_card'
import type { TimeOfDay } from '../../../utils/date_formats'

const defaultTimeZone = 'US/Central'

/** Returns a random upload time for a weather station, so that the stations don't all upload at once. */
function randomTimeOfDay(): TimeOfDay {
  const [hour = 0, minute = 0] = crypto.getRandomValues(new Uint32Array(2))
  return { hour: hour % 23, minute: minute % 59 }
}

/**
 * Returns the initial settings to send to a device. If the app doesn't know the model's default settings, it only
 * sends a few values. The device keeps its own values for the rest.
 */
function initialSettings(
  { model }: ActivationModel,
  { batteryType, mayErase }: Omit<RequestOptions, 'hasSettings'>,
): SettingsModel {
  const factory = settingFactoryOf(model)
  const type = deviceTypeOf(model)
  return {
    ...(!factory.isUndocumented && getDefaultDeviceSettings(factory)),
    // Only the user knows which battery type a feeder has. Until the user has chosen it, send none instead of the
    // default, so that the server doesn't store a wrong battery type.
    ...((batteryType || type === 'feeder') && { batteryType }),
    ...(type === 'weatherStation' && { uploadTime: randomTimeOfDay() }),
    ...(type === 'camera' && { sdFormatRequired: mayErase }),
    firmwareUploadRequired: false,
  }
}

interface RequestOptions {
  /** Whether the device already has settings. If so, the request doesn't change them or erase the storage. */
  readonly hasSettings: boolean
  readonly batteryType?: BatteryType | undefined
  /** Whether the user has agreed that the camera's SD card is erased. */
  readonly mayErase: boolean
}

export function buildOnboardRequest(
  device: ActivationModel,
  { hasSettings, ...options }: RequestOptions,
  timestamp = Date.now(),
): OnboardModel {
  const { defaultLocation } = settingFactoryOf(device.model)
  return {
    originalDeviceIdentifier: device.imei,
    physicalDeviceIdentifier: device.physicalDeviceIdentifier,
    deviceName: device.deviceName,
    model: String(device.model),
    ownerUserEmail: device.ownerEmail,
    replacementPhysicalDeviceIdentifier: device.replaced?.physicalDeviceIdentifier,
    timezone: device.timezone ?? findTimeZoneMatchingPhone() ?? defaultTimeZone,
    location: {
      latitude: device.latitude ?? defaultLocation.lat,
      longitude: device.longitude ?? defaultLocation.lon,
      state: null,
      city: null,
    },
    deviceSettings: hasSettings
      ? undefined
      : { settings: serializeDeviceSettings(initialSettings(device, options)), status: 'Pending', timestamp },
    carrier: device.carrier && String(Carrier.toWire(device.carrier)),
  }
}
