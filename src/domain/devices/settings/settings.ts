import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { Model } from '../../../models/camera/camera_type'
import { deviceTypeOf, firmwareDetects } from '../../../models/camera/device_kind'
import { deviceModelOf } from '../../../models/camera/device_models'
import { sameValue } from '../../../utils/same_value'
import { allowedUploadResolutions, detectionZoneCount, type SettingFactory, settingFactoryOf } from './setting_factory'
import type { CaptureMode, SettingsMember, SettingsModel } from './settings_model'

/** A device as far as its settings depend on it. */
export interface SettingDevice {
  readonly model: Model
  readonly firmware: string | undefined
  readonly factory: SettingFactory
  readonly settings: SettingsModel
}

/** What has to be known of a device to set it. */
export type SetDevice = Pick<AppCameraModel, 'id' | 'name' | 'model' | 'firmware'>

export const settingDevice = (
  { model, firmware }: Pick<SetDevice, 'model' | 'firmware'>,
  settings: SettingsModel,
): SettingDevice => ({ model, firmware, settings, factory: settingFactoryOf(model) })

interface Rule {
  /** Of no use in other modes. */
  readonly modes?: readonly CaptureMode[]
  readonly isAvailable: (device: SettingDevice) => boolean
  /** Two devices can have the same value when these are the same for both. */
  readonly scopeOf: (device: SettingDevice) => unknown
  /** What is copied with it. */
  readonly members: readonly SettingsMember[]
}

const isReported = (value: unknown) => value !== undefined && value !== 'undefined'

/** Where the maker has told little of a kind, its devices tell themselves what they have. */
const has =
  (member: SettingsMember) =>
  ({ factory: { choices, defaults, isGeneral }, settings }: SettingDevice): boolean =>
    isReported(settings[member]) || (!isGeneral && (isReported(choices[member]) || isReported(defaults[member])))

/** In any order: it is the user who sees one. */
const listOf = (member: SettingsMember) => (device: SettingDevice) => sorted(device.factory.choices[member])
const sorted = (list: readonly unknown[] | undefined) => list?.map(String).toSorted()

const chosen = (member: SettingsMember): Rule => ({
  isAvailable: has(member),
  scopeOf: listOf(member),
  members: [member],
})
const present = (...members: readonly [SettingsMember, ...SettingsMember[]]): Rule => ({
  isAvailable: device => members.every(member => has(member)(device)),
  scopeOf: ({ factory }) => isReported(factory.defaults[members[0]]),
  members,
})

/**
 * What hangs on the hardware. Models that the maker has told nothing of look alike to the app, and aren't: only another
 * one of the same can have the same.
 */
const ofHardware = (rule: Rule): Rule => ({
  ...rule,
  scopeOf: device => {
    if (!device.factory.isGeneral) return rule.scopeOf(device)
    // What the app doesn't know at all is like nothing else.
    return device.model === 'other' ? Symbol('unknown') : device.model
  },
})
const chosenOfHardware = (member: SettingsMember) => ofHardware(chosen(member))

const transmits = ({ settings, factory }: SettingDevice) => (settings.transmit ?? factory.defaults.transmit) !== false
const whileSending = (rule: Rule): Rule => ({
  ...rule,
  isAvailable: device => transmits(device) && rule.isAvailable(device),
})
const inModes = (modes: readonly CaptureMode[], rule: Rule): Rule => ({ ...rule, modes })

/** A panorama takes its time: there is no burst of them. */
const inBursts = (rule: Rule): Rule => ({
  ...rule,
  isAvailable: device =>
    rule.isAvailable(device) &&
    (device.settings.captureMode !== 'timeLapse' || detectionZoneCount(device.factory) === 1),
})

const detects = ({ model, firmware }: SettingDevice): boolean => firmwareDetects(model, firmware)

const photos: readonly CaptureMode[] = ['image', 'timeLapse', 'panoramic360', 'panoramic180', 'focusShot', 'undefined']

const rules = {
  pgvUploadFrequency: present('immediate'),
  manageStorage: chosen('manageStorage'),
  uploadFrequency: whileSending(chosen('uploadFrequency')),
  uploadResolution: whileSending(
    ofHardware({
      ...chosen('uploadResolution'),
      isAvailable: ({ factory, firmware, settings }) =>
        isReported(settings.uploadResolution) ||
        (!factory.isGeneral && allowedUploadResolutions(factory, firmware).length > 0),
      scopeOf: ({ factory, firmware }) => sorted(allowedUploadResolutions(factory, firmware)),
    }),
  ),
  uploadTime: whileSending({
    ...present('uploadTime'),
    isAvailable: device => deviceTypeOf(device.model) !== 'weatherStation' && has('uploadTime')(device),
  }),
  photoResolution: inModes(photos, {
    ...chosenOfHardware('photoResolution'),
    isAvailable: device => has('photoResolution')(device) && has('captureMode')(device),
  }),
  photoBurst: inModes(['image', 'timeLapse', 'focusShot', 'undefined'], inBursts(chosenOfHardware('photoBurst'))),
  burstInterval: inModes(['image', 'timeLapse', 'focusShot'], inBursts(chosenOfHardware('burstInterval'))),
  activeZones: ofHardware({ ...present('activeZones'), scopeOf: ({ factory }) => factory.zones }),
  // The second brand has a few fixed pauses.
  photoDelay: ofHardware({ ...present('photoDelay'), scopeOf: ({ factory }) => factory.photoDelay }),
  timeLapse: inModes(['timeLapse'], present('timeLapseDelay', 'timeLapseStart', 'timeLapseStop')),
  videoLength: inModes(['video'], {
    ...chosenOfHardware('videoLength'),
    isAvailable: device => (deviceModelOf(device.model).hasVideoLength ?? true) && has('videoLength')(device),
  }),
  videoAudio: inModes(['video'], present('videoAudio')),
  sensitivity: chosenOfHardware('sensitivity'),
  pirRange: chosenOfHardware('pirRange'),
  reduceBlur: inModes(photos, chosenOfHardware('reduceBlur')),
  batteryType: {
    ...chosenOfHardware('batteryType'),
    // Who puts in the batteries knows them, also when the device has never told.
    isAvailable: ({ factory, settings }) =>
      factory.choices.batteryType !== undefined || isReported(settings.batteryType),
  },
  zoneDetection: {
    isAvailable: device => device.factory.hasZoneDetection && detects(device),
    scopeOf: ({ factory }) => detectionZoneCount(factory),
    members: ['detectionZones'],
  },
  buckSpot: present('buckSpot'),
  falseTrigger: {
    ...chosen('falseTrigger'),
    isAvailable: device => has('falseTrigger')(device) && detects(device),
  },
  // Users switch many kinds of cameras at once. A camera that doesn't have the mode rejects the change.
  captureMode: chosen('captureMode'),
  onDemand: present('onDemand'),
  informationBar: present('informationBar'),
  dvrMode: present('dvrMode'),
  /** Stands on the device's record, not among its settings. */
  timezone: { isAvailable: () => true, scopeOf: () => undefined, members: [] },
  timeFormat: chosen('timeFormat'),
  operating: { ...chosen('operating'), members: ['operating', 'operatingStart', 'operatingEnd'] },
  active: chosen('active'),
  temperatureUnits: chosen('temperatureUnits'),
} satisfies Readonly<Record<string, Rule>>

/** What a user can set, and copy to other devices, as one thing. */
export type Settings = keyof typeof rules

const ruleOf = (setting: Settings): Rule => rules[setting]

/** Whether the device has the setting at all. */
const hasSetting = (setting: Settings, device: SettingDevice): boolean => ruleOf(setting).isAvailable(device)

/** Whether it makes a difference as the device is set now. */
export function isSettingShown(setting: Settings, device: SettingDevice): boolean {
  const { modes } = ruleOf(setting)
  const mode = device.settings.captureMode
  return (!modes || (mode !== undefined && modes.includes(mode))) && hasSetting(setting, device)
}

/** Why a device can't take over a setting from another one: it doesn't have it, or can't be set to the same values. */
export type ImportObstacle = 'noSetting' | 'otherValues'

export function importObstacle(
  setting: Settings,
  source: SettingDevice,
  target: SettingDevice,
): ImportObstacle | undefined {
  if (!hasSetting(setting, source) || !hasSetting(setting, target)) return 'noSetting'
  const { scopeOf } = ruleOf(setting)
  return sameValue(scopeOf(source), scopeOf(target)) ? undefined : 'otherValues'
}

export const canImportSetting = (setting: Settings, source: SettingDevice, target: SettingDevice): boolean =>
  importObstacle(setting, source, target) === undefined

/** These are a device's own affair: another one may run on other batteries. */
const neverImported: readonly Settings[] = ['pgvUploadFrequency', 'manageStorage', 'active', 'onDemand', 'batteryType']

/**
 * All that the target can take over from the source, as a change: `SettingsChanges` brings it to the target. With
 * `initial`, only settings in which the target still equals it.
 */
export function copyCompatibleSettings(
  source: SettingDevice,
  target: SettingDevice,
  initial?: SettingsModel,
): SettingsModel {
  const isUnchanged = (member: SettingsMember) => !initial || sameValue(target.settings[member], initial[member])
  const taken = (Object.keys(rules) as Settings[])
    .filter(setting => !neverImported.includes(setting) && canImportSetting(setting, source, target))
    .filter(setting => ruleOf(setting).members.every(isUnchanged))
    .flatMap(setting => ruleOf(setting).members)
    .filter(member => isReported(source.settings[member]))
    .map(member => [member, source.settings[member]])
  return Object.fromEntries(taken)
}
