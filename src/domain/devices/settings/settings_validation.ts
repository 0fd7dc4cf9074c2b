import type { Model } from '../../../models/camera/camera_type'
import {
  allowedUploadResolutions,
  defaultUploadResolution,
  detectionZoneCount,
  isOfSecondBrand,
  type SettingFactory,
  settingFactoryOf,
} from './setting_factory'
import { type SettingsMember, type SettingsModel, type StatusSettingsModel, settingsMembers } from './settings_model'

export const timeLapseDelayRange = { min: 30, max: 3599 }
export const allCells: readonly number[] = Array.from({ length: 16 }, (_, index) => index + 1)

/** They have others in place of these, which would be made up for them. */
const notOfSecondBrand: readonly SettingsMember[] = [
  'uploadFrequency',
  'uploadTime',
  'operating',
  'operatingStart',
  'operatingEnd',
  'dvrMode',
]

/** Makes of what a device reports something that it can be set to. What it doesn't have is left out. */
export function validateSettings(
  reported: StatusSettingsModel,
  model: Model,
  firmware: string | undefined,
): StatusSettingsModel {
  const factory = settingFactoryOf(model)
  const { settings } = reported
  const sound = settingsMembers
    .filter(member => !isOfSecondBrand(settings) || !notOfSecondBrand.includes(member))
    .map(member => [member, soundValue(member, settings, factory)])
  return {
    ...reported,
    settings: {
      ...Object.fromEntries(sound),
      uploadResolution: soundUploadResolution(settings, factory, firmware),
      photoDelay: soundPhotoDelay(settings, factory),
      timeLapseDelay: soundTimeLapseDelay(settings, factory),
      activeZones: soundActiveZones(settings, factory),
      detectionZones: soundDetectionZones(settings, factory),
      // Read as "no" also where there is no card.
      sdFormatRequired: factory.defaults.sdFormatRequired === undefined ? undefined : settings.sdFormatRequired,
      firmwareUploadRequired: settings.firmwareUploadRequired,
      videoResolution: undefined,
      debugLog: undefined,
    },
  }
}

function soundValue(member: SettingsMember, settings: SettingsModel, factory: SettingFactory): unknown {
  const value = settings[member]
  const byDefault = factory.defaults[member]
  // The app doesn't know better than the device: neither of a value that is new to it, nor of a model.
  if (value === 'undefined' || (factory.isGeneral && value !== undefined)) return value
  const choices: readonly unknown[] | undefined = factory.choices[member]
  if (choices) return choices.includes(value) ? value : byDefault
  return byDefault === undefined ? undefined : value
}

function soundUploadResolution(
  { uploadResolution: value }: SettingsModel,
  factory: SettingFactory,
  firmware: string | undefined,
) {
  const isKept = value === 'undefined' || (factory.isGeneral && value !== undefined)
  if (isKept || (value && allowedUploadResolutions(factory, firmware).includes(value))) return value
  return defaultUploadResolution(factory, firmware)
}

function soundPhotoDelay(settings: SettingsModel, { defaults, photoDelay: range }: SettingFactory) {
  const { photoDelay: value } = settings
  if (defaults.photoDelay === undefined) return undefined
  if (!range || isOfSecondBrand(settings)) return value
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
