import type { DeviceSettingsAndAppliedState } from '../../../models/camera/device_settings_from_server'
import type { Model } from '../../../models/camera/product_model_and_device_type'
import {
  allowedUploadResolutions,
  defaultUploadResolution,
  getDefaultDeviceSettings,
  getDetectionZoneCount,
  type SettingFactory,
  settingFactoryOf,
} from './setting_factory'
import type { DeviceWithSettings } from './settings'
import {
  type DeviceSettingKey,
  deviceSettingKeys,
  type SettingsModel,
  type StatusSettingsModel,
  statusSettingsFromValues,
} from './settings_model'

export const timeLapseDelayRange = { min: 30, max: 3599 }
export const allDetectionZoneCellNumbers: readonly number[] = Array.from({ length: 16 }, (_, index) => index + 1)

/** A device's settings in the server's response, corrected so that the app can show them. */
export function parseAndSanitizeDeviceSettings(
  { model, firmware }: Pick<DeviceWithSettings, 'model' | 'firmware'>,
  values: DeviceSettingsAndAppliedState | undefined,
): StatusSettingsModel {
  const factory = settingFactoryOf(model)
  const reported = statusSettingsFromValues(
    values,
    factory.isUndocumented ? undefined : getDefaultDeviceSettings(factory),
  )
  return sanitizeDeviceSettings(reported, model, firmware)
}

/**
 * Replaces values that the model can't have, and removes settings that it doesn't have. If the vendor has published no
 * details about the model, reported values stay as they are.
 */
export function sanitizeDeviceSettings(
  reported: StatusSettingsModel,
  model: Model,
  firmware: string | undefined,
): StatusSettingsModel {
  const factory = settingFactoryOf(model)
  const { settings } = reported
  return {
    ...reported,
    settings: {
      ...(factory.isUndocumented ? settings : validSettings(settings, factory, firmware)),
      detectionZones: validDetectionZones(settings, factory),
      videoResolution: undefined,
      debugLog: undefined,
    },
  }
}

const validSettings = (
  settings: SettingsModel,
  factory: SettingFactory,
  firmware: string | undefined,
): SettingsModel => ({
  ...Object.fromEntries(deviceSettingKeys.map(member => [member, validValue(member, settings, factory)])),
  uploadResolution: validUploadResolution(settings, factory, firmware),
  photoDelay: validPhotoDelay(settings, factory),
  timeLapseDelay: validTimeLapseDelay(settings, factory),
  activeZones: validActiveZones(settings, factory),
  // A device without a memory card can't format one, so this value must be undefined. `parseSettingsWithDefaults` has
  // set the value to false for such devices, which is corrected here.
  sdFormatRequired: factory.defaults.sdFormatRequired === undefined ? undefined : settings.sdFormatRequired,
  firmwareUploadRequired: settings.firmwareUploadRequired,
})

function validValue(member: DeviceSettingKey, settings: SettingsModel, { choices, defaults }: SettingFactory): unknown {
  const value = settings[member]
  const byDefault = defaults[member]
  // The text "undefined" stands for a value that this version of the app doesn't know. Keep this text, so that the
  // settings page shows the value as unknown.
  if (value === 'undefined') return value
  const allowed: readonly unknown[] | undefined = choices[member]
  if (allowed) return allowed.includes(value) ? value : byDefault
  return byDefault === undefined ? undefined : value
}

function validUploadResolution(
  { uploadResolution: value }: SettingsModel,
  factory: SettingFactory,
  firmware: string | undefined,
) {
  if (value === 'undefined' || (value && allowedUploadResolutions(factory, firmware).includes(value))) return value
  return defaultUploadResolution(factory, firmware)
}

function validPhotoDelay({ photoDelay: value }: SettingsModel, { defaults, photoDelay: range }: SettingFactory) {
  if (defaults.photoDelay === undefined) return undefined
  if (!range) return value
  return value === undefined || value < range.min || value > range.max ? defaults.photoDelay : value
}

function validTimeLapseDelay({ timeLapseDelay: value }: SettingsModel, { defaults }: SettingFactory) {
  if (defaults.timeLapseDelay === undefined) return undefined
  const { min, max } = timeLapseDelayRange
  return value !== undefined && value >= min && value <= max ? value : defaults.timeLapseDelay
}

function validActiveZones({ activeZones: value }: SettingsModel, { defaults, zones = [] }: SettingFactory) {
  return value?.every(zone => zones.includes(zone)) ? value : defaults.activeZones
}

/**
 * The active grid cells of each detection zone. If a camera reports too few zones, all cells of the missing zones are
 * active.
 */
function validDetectionZones({ detectionZones: value = [] }: SettingsModel, factory: SettingFactory) {
  if (!factory.hasZoneDetection) return undefined
  return Array.from({ length: getDetectionZoneCount(factory) }, (_, zone) => value[zone] ?? allDetectionZoneCellNumbers)
}
