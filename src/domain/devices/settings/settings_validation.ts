import type { Model } from '../../../models/camera/camera_type'
import type { DeviceValues } from '../../../models/camera/device_settings'
import {
  allowedUploadResolutions,
  defaultSettingsOf,
  defaultUploadResolution,
  detectionZoneCount,
  type SettingFactory,
  settingFactoryOf,
} from './setting_factory'
import type { SettingDevice } from './settings'
import {
  type SettingsMember,
  type SettingsModel,
  type StatusSettingsModel,
  settingsMembers,
  statusSettingsFromValues,
} from './settings_model'

export const timeLapseDelayRange = { min: 30, max: 3599 }
export const allCells: readonly number[] = Array.from({ length: 16 }, (_, index) => index + 1)

/** What the cloud tells of a device, as the app can show it. */
export function settingsOfDevice(
  { model, firmware }: Pick<SettingDevice, 'model' | 'firmware'>,
  values: DeviceValues | undefined,
): StatusSettingsModel {
  const factory = settingFactoryOf(model)
  const told = statusSettingsFromValues(values, factory.isGeneral ? undefined : defaultSettingsOf(factory))
  return validateSettings(told, model, firmware)
}

/**
 * Makes of what a device reports something that it can be set to. What it doesn't have is left out. Where the maker has
 * told nothing of the model, the app doesn't know better than the device.
 */
export function validateSettings(
  reported: StatusSettingsModel,
  model: Model,
  firmware: string | undefined,
): StatusSettingsModel {
  const factory = settingFactoryOf(model)
  const { settings } = reported
  return {
    ...reported,
    settings: {
      ...(factory.isGeneral ? settings : soundSettings(settings, factory, firmware)),
      detectionZones: soundDetectionZones(settings, factory),
      videoResolution: undefined,
      debugLog: undefined,
    },
  }
}

const soundSettings = (
  settings: SettingsModel,
  factory: SettingFactory,
  firmware: string | undefined,
): SettingsModel => ({
  ...Object.fromEntries(settingsMembers.map(member => [member, soundValue(member, settings, factory)])),
  uploadResolution: soundUploadResolution(settings, factory, firmware),
  photoDelay: soundPhotoDelay(settings, factory),
  timeLapseDelay: soundTimeLapseDelay(settings, factory),
  activeZones: soundActiveZones(settings, factory),
  // Read as "no" also where there is no card.
  sdFormatRequired: factory.defaults.sdFormatRequired === undefined ? undefined : settings.sdFormatRequired,
  firmwareUploadRequired: settings.firmwareUploadRequired,
})

function soundValue(member: SettingsMember, settings: SettingsModel, { choices, defaults }: SettingFactory): unknown {
  const value = settings[member]
  const byDefault = defaults[member]
  // Something that is new to the app.
  if (value === 'undefined') return value
  const allowed: readonly unknown[] | undefined = choices[member]
  if (allowed) return allowed.includes(value) ? value : byDefault
  return byDefault === undefined ? undefined : value
}

function soundUploadResolution(
  { uploadResolution: value }: SettingsModel,
  factory: SettingFactory,
  firmware: string | undefined,
) {
  if (value === 'undefined' || (value && allowedUploadResolutions(factory, firmware).includes(value))) return value
  return defaultUploadResolution(factory, firmware)
}

function soundPhotoDelay({ photoDelay: value }: SettingsModel, { defaults, photoDelay: range }: SettingFactory) {
  if (defaults.photoDelay === undefined) return undefined
  if (!range) return value
  return value === undefined || value < range.min || value > range.max ? defaults.photoDelay : value
}

function soundTimeLapseDelay({ timeLapseDelay: value }: SettingsModel, { defaults }: SettingFactory) {
  if (defaults.timeLapseDelay === undefined) return undefined
  const { min, max } = timeLapseDelayRange
  return value !== undefined && value >= min && value <= max ? value : defaults.timeLapseDelay
}

function soundActiveZones({ activeZones: value }: SettingsModel, { defaults, zones = [] }: SettingFactory) {
  return value?.every(zone => zones.includes(zone)) ? value : defaults.activeZones
}

/** A camera that tells of too few parts watches all of the others. */
function soundDetectionZones({ detectionZones: value = [] }: SettingsModel, factory: SettingFactory) {
  if (!factory.hasZoneDetection) return undefined
  return Array.from({ length: detectionZoneCount(factory) }, (_, zone) => value[zone] ?? allCells)
}
