import type { Model } from '../../../models/camera/camera_type'
import { supportsOnDemand } from '../../../models/camera/device_kind'
import { deviceModelOf, type SettingFamily } from '../../../models/camera/device_models'
import type { LocationCoordinates } from '../../../models/location_coordinates'
import { compareVersions } from '../../../utils/versions'
import type { SettingsMember, SettingsModel, SettingValue, UploadResolution } from './settings_model'

interface UploadResolutionRule {
  readonly resolution: UploadResolution
  /** The firmwares that know it, the first and the last of them. */
  readonly minFirmware?: string
  readonly maxFirmware?: string
  readonly isDefault?: true
}

type Choices = { readonly [Member in SettingsMember]?: readonly SettingValue<Member>[] }

/** What a kind of device can be set to. */
export interface SettingFactory {
  /** What the user can choose from, where there is a list. */
  readonly choices: Choices
  /** How a new device is set. What has no default here, the device doesn't have. */
  readonly defaults: SettingsModel
  readonly uploadResolutionRules: readonly UploadResolutionRule[]
  /** The lenses of a camera that looks all around, by their numbers. */
  readonly zones?: readonly number[]
  /** In seconds. */
  readonly photoDelay?: { readonly min: number; readonly max: number }
  /** How far it sees. */
  readonly reachFeet?: number
  /** Without one the name can't be changed. */
  readonly maxNameLength: number
  readonly hasZoneDetection: boolean
  readonly defaultLocation: LocationCoordinates
  /**
   * The maker has told no details of these devices, so this row only helps to choose: what they report stands as it is,
   * and what they don't report they don't have.
   */
  readonly isGeneral?: true
}

const upTo = (last: number) => Array.from({ length: last }, (_, index) => index + 1)
const midnight = { hour: 0, minute: 0 }

const everywhere: Choices = {
  timeFormat: ['clock12h', 'clock24h'],
  temperatureUnits: ['fahrenheit', 'celsius'],
}
const everywhereAtFirst: SettingsModel = { transmit: true, timeFormat: 'clock12h', temperatureUnits: 'fahrenheit' }
const unplaced: LocationCoordinates = { lon: -100, lat: 32 }

const cameraChoices: Choices = {
  ...everywhere,
  uploadFrequency: ['instant', 'instantGroup', 'hourly', 'twicePerDay', 'oncePerDay'],
  operating: ['always', 'scheduled'],
  batteryType: ['alkaline', 'lithium'],
  captureMode: ['image', 'timeLapse', 'video'],
  photoResolution: ['photo4mp', 'photo8mp', 'photo16mp'],
  photoBurst: upTo(3),
  burstInterval: upTo(5),
  reduceBlur: ['standard', 'advanced'],
  videoLength: [5, 10, 15],
}
const cameraDefaults: SettingsModel = {
  ...everywhereAtFirst,
  uploadFrequency: 'instant',
  uploadTime: midnight,
  operating: 'always',
  operatingStart: { hour: 8, minute: 0 },
  operatingEnd: { hour: 17, minute: 0 },
  batteryType: 'alkaline',
  captureMode: 'image',
  photoResolution: 'photo8mp',
  photoBurst: 1,
  burstInterval: 1,
  photoDelay: 5,
  reduceBlur: 'standard',
  timeLapseDelay: 30,
  timeLapseStart: { hour: 18, minute: 0 },
  timeLapseStop: { hour: 8, minute: 0 },
  videoLength: 10,
  videoAudio: true,
  informationBar: true,
  dvrMode: true,
  sdFormatRequired: false,
  onDemand: false,
}
const detection = {
  choices: { falseTrigger: ['off', 'lite', 'smart'] },
  defaults: { falseTrigger: 'off', buckSpot: false },
} as const satisfies Pick<SettingFactory, 'choices' | 'defaults'>

const camera: Omit<SettingFactory, 'hasZoneDetection'> = {
  choices: cameraChoices,
  defaults: cameraDefaults,
  uploadResolutionRules: [{ resolution: 'high', isDefault: true }, { resolution: 'low' }],
  photoDelay: { min: 5, max: 3599 },
  maxNameLength: 20,
  defaultLocation: unplaced,
  isGeneral: true,
}

const { isGeneral: _, ...known } = camera
const { burstInterval: _interval, ...withoutIntervals } = cameraChoices
const { burstInterval: _first, ...defaultsWithoutIntervals } = cameraDefaults
const { timeLapseDelay, timeLapseStart, timeLapseStop, onDemand, ...ofFirstCameras } = defaultsWithoutIntervals
const allAround = upTo(6)
const camera360 = {
  ...known,
  choices: {
    ...withoutIntervals,
    captureMode: ['panoramic360', 'panoramic180', 'focusShot', 'video', 'timeLapse'],
    photoResolution: ['photo4mp', 'photo8mp', 'photo16mp', 'photo36mp'],
    batteryType: ['alkaline', 'lithium', 'lithiumCartridge'],
  },
  defaults: { ...defaultsWithoutIntervals, captureMode: 'panoramic360', activeZones: allAround },
  zones: allAround,
  photoDelay: { min: 2, max: 3599 },
} as const

/** One row for each kind of device. Which model is of which kind stands with the models. */
const factories: Readonly<Record<SettingFamily, Omit<SettingFactory, 'hasZoneDetection'>>> = {
  camera,
  first: {
    ...known,
    choices: {
      ...withoutIntervals,
      captureMode: ['image'],
      photoResolution: ['photo4mp', 'photo8mp', 'photo16mp', 'photo26mp'],
      photoBurst: upTo(6),
    },
    defaults: ofFirstCameras,
    maxNameLength: 13,
  },
  withFirmwareChoice: {
    ...known,
    choices: {
      ...cameraChoices,
      photoResolution: ['photo4mp', 'photo8mp', 'photo16mp', 'photo32mp'],
      photoBurst: upTo(9),
    },
    uploadResolutionRules: [
      { resolution: 'resolutions640x360', maxFirmware: '00.95.00', isDefault: true },
      { resolution: 'high', minFirmware: '00.96.00', isDefault: true },
      { resolution: 'low', minFirmware: '00.96.00' },
    ],
    photoDelay: { min: 3, max: 3599 },
    reachFeet: 100,
    maxNameLength: 13,
  },
  withLevels: {
    ...known,
    choices: {
      ...cameraChoices,
      photoResolution: ['photo4mp', 'photo8mp', 'photo16mp', 'photo40mp'],
      photoBurst: upTo(6),
      sensitivity: [
        ...(['level1', 'level2', 'level3', 'level4', 'level5'] as const),
        ...(['level6', 'level7', 'level8', 'level9', 'level10'] as const),
      ],
    },
    defaults: { ...cameraDefaults, sensitivity: 'level10' },
    photoDelay: { min: 2, max: 3599 },
  },
  camera180: {
    ...camera,
    choices: { ...withoutIntervals, captureMode: ['panoramic180', 'focusShot', 'video', 'timeLapse'] },
    defaults: { ...defaultsWithoutIntervals, captureMode: 'panoramic180' },
  },
  camera360,
  other360: { ...camera360, isGeneral: true },
  feeder: {
    choices: {
      timeFormat: everywhere.timeFormat,
      batteryType: ['lead12Volt', 'lithium12Volt', 'lead6Volt', 'lithium6Volt'],
      feedingType: ['crackedCorn', 'wholeCorn', 'proteinPellets', 'blend'],
    },
    defaults: {
      transmit: true,
      timeFormat: 'clock12h',
      batteryType: 'lead12Volt',
      feedingType: 'crackedCorn',
      onDemand: true,
    },
    uploadResolutionRules: [],
    maxNameLength: 20,
    defaultLocation: unplaced,
  },
  weatherStation: {
    choices: {
      ...everywhere,
      uploadFrequency: ['every15Mins', 'every30Mins', 'hourly', 'every4Hours', 'twicePerDay', 'oncePerDay'],
    },
    defaults: { ...everywhereAtFirst, uploadFrequency: 'hourly' },
    uploadResolutionRules: [],
    maxNameLength: 20,
    defaultLocation: unplaced,
    isGeneral: true,
  },
}

const made = new Map<Model, SettingFactory>()

export function settingFactoryOf(model: Model): SettingFactory {
  const known = made.get(model)
  if (known) return known
  const { settings = 'camera', detectionFrom } = deviceModelOf(model)
  const family = factories[settings]
  const factory = {
    ...family,
    choices: { ...family.choices, ...(detectionFrom && detection.choices) },
    defaults: {
      ...family.defaults,
      ...(detectionFrom && detection.defaults),
      ...(!supportsOnDemand(model) && { onDemand: undefined }),
    },
    hasZoneDetection: detectionFrom !== undefined,
  }
  made.set(model, factory)
  return factory
}

/** Devices of the maker's second brand say in a setting of their own when they send photos, and have more such settings. */
export const isOfSecondBrand = ({ immediate }: SettingsModel): boolean => immediate !== undefined

/** How a new device of the kind is set. What depends on its firmware is left open. */
export const defaultSettingsOf = ({ defaults, uploadResolutionRules }: SettingFactory): SettingsModel => ({
  ...defaults,
  uploadResolution: uploadResolutionRules.find(rule => rule.isDefault && !rule.minFirmware && !rule.maxFirmware)
    ?.resolution,
})

/** A device that doesn't tell its firmware counts as having the oldest. */
const rulesFor = (factory: SettingFactory, firmware = '0.0.0') =>
  factory.uploadResolutionRules.filter(
    ({ minFirmware = firmware, maxFirmware = firmware }) =>
      compareVersions(firmware, minFirmware) >= 0 && compareVersions(firmware, maxFirmware) <= 0,
  )

export const allowedUploadResolutions = (factory: SettingFactory, firmware: string | undefined) =>
  rulesFor(factory, firmware).map(({ resolution }) => resolution)

export const defaultUploadResolution = (factory: SettingFactory, firmware: string | undefined) =>
  rulesFor(factory, firmware).find(({ isDefault }) => isDefault)?.resolution

/** How many parts of the surroundings a camera watches, each with a picture of its own. */
export function detectionZoneCount({ choices: { captureMode = [] } }: SettingFactory): 1 | 3 | 6 {
  if (captureMode.includes('panoramic360')) return 6
  return captureMode.includes('panoramic180') ? 3 : 1
}
