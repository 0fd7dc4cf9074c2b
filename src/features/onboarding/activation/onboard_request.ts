import type { OnboardModel } from '../../../cloud/operations/onboarding'
import { defaultSettingsOf, settingFactoryOf } from '../../../domain/devices/settings/setting_factory'
import { type BatteryType, type SettingsModel, settingsToJson } from '../../../domain/devices/settings/settings_model'
import { phoneTimeZone } from '../../../domain/devices/settings/time_zone'
import type { ActivationModel } from '../../../models/camera/activation_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { Carrier } from '../../../models/camera/sim_card'
import type { TimeOfDay } from '../../../utils/date_formats'

const usualTimeZone = 'US/Central'

/** So that not all stations call at once. */
function someTimeOfDay(): TimeOfDay {
  const [hour = 0, minute = 0] = crypto.getRandomValues(new Uint32Array(2))
  return { hour: hour % 23, minute: minute % 59 }
}

/**
 * How a device is set when it first calls. Of a model that the maker hasn't described, it knows better itself: then only
 * what is decided here is sent.
 */
function firstSettings(
  { model }: ActivationModel,
  { batteryType, mayErase }: Omit<Known, 'hasSettings'>,
): SettingsModel {
  const factory = settingFactoryOf(model)
  const type = deviceTypeOf(model)
  return {
    ...(!factory.isGeneral && defaultSettingsOf(factory)),
    // Only its user knows what a feeder runs on. Until they have said it, the cloud has to know that it is to be asked.
    ...((batteryType || type === 'feeder') && { batteryType }),
    ...(type === 'weatherStation' && { uploadTime: someTimeOfDay() }),
    ...(type === 'camera' && { sdFormatRequired: mayErase }),
    firmwareUploadRequired: false,
  }
}

interface Known {
  /** Nobody may set a device anew that has settings, or erase its card. */
  readonly hasSettings: boolean
  readonly batteryType?: BatteryType | undefined
  /** Its user has agreed to lose what is on its card. */
  readonly mayErase: boolean
}

export function buildOnboardRequest(
  device: ActivationModel,
  { hasSettings, ...known }: Known,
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
    timezone: device.timezone ?? phoneTimeZone() ?? usualTimeZone,
    location: {
      latitude: device.latitude ?? defaultLocation.lat,
      longitude: device.longitude ?? defaultLocation.lon,
      state: null,
      city: null,
    },
    deviceSettings: hasSettings
      ? undefined
      : { settings: settingsToJson(firstSettings(device, known)), status: 'Pending', timestamp },
    carrier: device.carrier && String(Carrier.toWire(device.carrier)),
  }
}
