import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf, hasAnimalDetectionFirmware } from '../../../models/camera/device_kind'
import { getDeviceModelProperties } from '../../../models/camera/device_models'
import type { Model } from '../../../models/camera/product_model_and_device_type'
import { isDeepEqual } from '../../../utils/is_deep_equal'
import {
  allowedUploadResolutions,
  getDetectionZoneCount,
  type SettingFactory,
  settingFactoryOf,
} from './setting_factory'
import type { CaptureMode, DeviceSettingKey, SettingsModel } from './settings_model'

/** The data that determines which settings a device has, and which values they can have. */
export interface DeviceWithSettings {
  readonly model: Model
  readonly firmware: string | undefined
  readonly factory: SettingFactory
  readonly settings: SettingsModel
}

export type DeviceToConfigure = Pick<AppCameraModel, 'id' | 'name' | 'model' | 'firmware'>

export const combineDeviceWithSettings = (
  { model, firmware }: Pick<DeviceToConfigure, 'model' | 'firmware'>,
  settings: SettingsModel,
): DeviceWithSettings => ({ model, firmware, settings, factory: settingFactoryOf(model) })

interface Rule {
  /** The capture modes in which the setting has an effect. Undefined if it has an effect in all modes. */
  readonly modes?: readonly CaptureMode[]
  readonly isAvailable: (device: DeviceWithSettings) => boolean
  /** Returns the possible values. The setting can only be copied between devices with the same possible values. */
  readonly possibleValuesOf: (device: DeviceWithSettings) => unknown
  /** The fields that store the setting. */
  readonly members: readonly DeviceSettingKey[]
}

const isReported = (value: unknown) => value !== undefined && value !== 'undefined'

/** Whether a device has a setting. Undocumented models only have the settings that they report. */
const hasMember =
  (member: DeviceSettingKey) =>
  ({ factory: { choices, defaults, isUndocumented }, settings }: DeviceWithSettings): boolean =>
    isReported(settings[member]) || (!isUndocumented && (isReported(choices[member]) || isReported(defaults[member])))

/** Returns the possible values of a setting. They are sorted, so that their order doesn't matter in comparisons. */
const listOf = (member: DeviceSettingKey) => (device: DeviceWithSettings) => sorted(device.factory.choices[member])
const sorted = (list: readonly unknown[] | undefined) => list?.map(String).toSorted()

const listSetting = (member: DeviceSettingKey): Rule => ({
  isAvailable: hasMember(member),
  possibleValuesOf: listOf(member),
  members: [member],
})
const plainSetting = (...members: readonly [DeviceSettingKey, ...DeviceSettingKey[]]): Rule => ({
  isAvailable: device => members.every(member => hasMember(member)(device)),
  possibleValuesOf: ({ factory }) => isReported(factory.defaults[members[0]]),
  members,
})

/**
 * Rule for a setting whose possible values depend on the hardware. If the vendor has published no details about a
 * model, the app doesn't know its hardware. The setting can then only be copied to devices of the same model.
 */
const hardwareDependent = (rule: Rule): Rule => ({
  ...rule,
  possibleValuesOf: device => {
    if (!device.factory.isUndocumented) return rule.possibleValuesOf(device)
    // Two unknown models may have different hardware. A symbol never equals another one, so that the setting isn't
    // copied between them.
    return device.model === 'other' ? Symbol('unknown') : device.model
  },
})
const hardwareListSetting = (member: DeviceSettingKey) => hardwareDependent(listSetting(member))

const isSending = ({ settings, factory }: DeviceWithSettings) =>
  (settings.transmit ?? factory.defaults.transmit) !== false
const whileSending = (rule: Rule): Rule => ({
  ...rule,
  isAvailable: device => isSending(device) && rule.isAvailable(device),
})
const inModes = (modes: readonly CaptureMode[], rule: Rule): Rule => ({ ...rule, modes })

/**
 * Makes a burst setting unavailable for panorama cameras in time-lapse mode, since they take no bursts in this mode.
 */
const burstSetting = (rule: Rule): Rule => ({
  ...rule,
  isAvailable: device =>
    rule.isAvailable(device) &&
    (device.settings.captureMode !== 'timeLapse' || getDetectionZoneCount(device.factory) === 1),
})

const recognizesAnimals = ({ model, firmware }: DeviceWithSettings): boolean =>
  hasAnimalDetectionFirmware(model, firmware)

const photos: readonly CaptureMode[] = ['image', 'timeLapse', 'panoramic360', 'panoramic180', 'focusShot', 'undefined']

const rules = {
  pgvUploadFrequency: plainSetting('immediate'),
  manageStorage: listSetting('manageStorage'),
  uploadFrequency: whileSending(listSetting('uploadFrequency')),
  uploadResolution: whileSending(
    hardwareDependent({
      ...listSetting('uploadResolution'),
      isAvailable: ({ factory, firmware, settings }) =>
        isReported(settings.uploadResolution) ||
        (!factory.isUndocumented && allowedUploadResolutions(factory, firmware).length > 0),
      possibleValuesOf: ({ factory, firmware }) => sorted(allowedUploadResolutions(factory, firmware)),
    }),
  ),
  uploadTime: whileSending({
    ...plainSetting('uploadTime'),
    isAvailable: device => deviceTypeOf(device.model) !== 'weatherStation' && hasMember('uploadTime')(device),
  }),
  photoResolution: inModes(photos, {
    ...hardwareListSetting('photoResolution'),
    isAvailable: device => hasMember('photoResolution')(device) && hasMember('captureMode')(device),
  }),
  photoBurst: inModes(
    ['image', 'timeLapse', 'focusShot', 'undefined'],
    burstSetting(hardwareListSetting('photoBurst')),
  ),
  burstInterval: inModes(['image', 'timeLapse', 'focusShot'], burstSetting(hardwareListSetting('burstInterval'))),
  activeZones: hardwareDependent({ ...plainSetting('activeZones'), possibleValuesOf: ({ factory }) => factory.zones }),
  // The photo delay can only be copied to a device that supports the same range of delays, such as 5 to 3599 seconds.
  // Devices of the vendor's second brand have no such range, but a few fixed delays.
  photoDelay: hardwareDependent({
    ...plainSetting('photoDelay'),
    possibleValuesOf: ({ factory }) => factory.photoDelay,
  }),
  timeLapse: inModes(['timeLapse'], plainSetting('timeLapseDelay', 'timeLapseStart', 'timeLapseStop')),
  videoLength: inModes(['video'], {
    ...hardwareListSetting('videoLength'),
    isAvailable: device =>
      (getDeviceModelProperties(device.model).hasVideoLength ?? true) && hasMember('videoLength')(device),
  }),
  videoAudio: inModes(['video'], plainSetting('videoAudio')),
  sensitivity: hardwareListSetting('sensitivity'),
  pirRange: hardwareListSetting('pirRange'),
  reduceBlur: inModes(photos, hardwareListSetting('reduceBlur')),
  batteryType: {
    ...hardwareListSetting('batteryType'),
    // Show this setting even if the device has never reported it: users know which batteries they use.
    isAvailable: ({ factory, settings }) =>
      factory.choices.batteryType !== undefined || isReported(settings.batteryType),
  },
  zoneDetection: {
    isAvailable: device => device.factory.hasZoneDetection && recognizesAnimals(device),
    possibleValuesOf: ({ factory }) => getDetectionZoneCount(factory),
    members: ['detectionZones'],
  },
  buckSpot: plainSetting('buckSpot'),
  falseTrigger: {
    ...listSetting('falseTrigger'),
    isAvailable: device => hasMember('falseTrigger')(device) && recognizesAnimals(device),
  },
  // The capture mode can also be copied to models whose hardware the app doesn't know. A camera without this mode
  // rejects the change.
  captureMode: listSetting('captureMode'),
  onDemand: plainSetting('onDemand'),
  informationBar: plainSetting('informationBar'),
  dvrMode: plainSetting('dvrMode'),
  /**
   * Every device has a time zone. `members` is empty, because the time zone is a field of the device's record, not
   * one of its settings.
   */
  timezone: { isAvailable: () => true, possibleValuesOf: () => undefined, members: [] },
  timeFormat: listSetting('timeFormat'),
  operating: { ...listSetting('operating'), members: ['operating', 'operatingStart', 'operatingEnd'] },
  active: listSetting('active'),
  temperatureUnits: listSetting('temperatureUnits'),
} satisfies Readonly<Record<string, Rule>>

/** A setting as users know it. It may consist of several values, such as the start and end of the operating hours. */
export type Settings = keyof typeof rules

const ruleOf = (setting: Settings): Rule => rules[setting]

const hasSetting = (setting: Settings, device: DeviceWithSettings): boolean => ruleOf(setting).isAvailable(device)

/** Whether the setting exists and has an effect in the current capture mode. */
export function isSettingShown(setting: Settings, device: DeviceWithSettings): boolean {
  const { modes } = ruleOf(setting)
  const mode = device.settings.captureMode
  return (!modes || (mode !== undefined && modes.includes(mode))) && hasSetting(setting, device)
}

/**
 * Why a setting can't be copied: one of the devices doesn't have it, their possible values differ, or the possible
 * values of one of the models are unknown.
 */
export type SettingImportProblem = 'noSetting' | 'otherValues' | 'otherModel'

export function findSettingImportProblem(
  setting: Settings,
  source: DeviceWithSettings,
  target: DeviceWithSettings,
): SettingImportProblem | undefined {
  if (!hasSetting(setting, source) || !hasSetting(setting, target)) return 'noSetting'
  const { possibleValuesOf } = ruleOf(setting)
  if (isDeepEqual(possibleValuesOf(source), possibleValuesOf(target))) return undefined
  return source.factory.isUndocumented || target.factory.isUndocumented ? 'otherModel' : 'otherValues'
}

export const canImportSetting = (setting: Settings, source: DeviceWithSettings, target: DeviceWithSettings): boolean =>
  findSettingImportProblem(setting, source, target) === undefined

/**
 * Settings that `copyCompatibleSettings` leaves out, because they are specific to each device. For example, another
 * device may use other batteries.
 */
const deviceSpecificSettings: readonly Settings[] = [
  'pgvUploadFrequency',
  'manageStorage',
  'active',
  'onDemand',
  'batteryType',
]

/**
 * All settings that can be copied from the source to the target, as a change for `SettingsChangeQueue`. If `initial` is
 * given, leaves out settings whose value in the target differs from `initial`, since somebody has already changed them.
 */
export function copyCompatibleSettings(
  source: DeviceWithSettings,
  target: DeviceWithSettings,
  initial?: SettingsModel,
): SettingsModel {
  const isUnchanged = (member: DeviceSettingKey) => !initial || isDeepEqual(target.settings[member], initial[member])
  const copied = (Object.keys(rules) as Settings[])
    .filter(setting => !deviceSpecificSettings.includes(setting) && canImportSetting(setting, source, target))
    .filter(setting => ruleOf(setting).members.every(isUnchanged))
    .flatMap(setting => ruleOf(setting).members)
    .filter(member => isReported(source.settings[member]))
    .map(member => [member, source.settings[member]])
  return Object.fromEntries(copied)
}
