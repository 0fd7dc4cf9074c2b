import { supportsOnDemand } from '../../../models/camera/device_kind'
import { type DeviceModelsWithSameSettings, getDeviceModelProperties } from '../../../models/camera/device_models'
import type { Model } from '../../../models/camera/product_model_and_device_type'
import type { LocationCoordinates } from '../../../models/location_coordinates'
import { compareVersions } from '../../../utils/versions'
import type { DeviceSettingKey, SettingsModel, SettingValue, UploadResolution } from './settings_model'

interface UploadResolutionRule {
  readonly resolution: UploadResolution
  /** The first and last firmware version with this resolution. Undefined if there is no limit. */
  readonly minFirmware?: string
  readonly maxFirmware?: string
  readonly isDefault?: true
}

type Choices = { readonly [Member in DeviceSettingKey]?: readonly SettingValue<Member>[] }

/** The possible settings of a kind of device. */
export interface SettingFactory {
  /** For each setting with a fixed list of values: the values that the user can choose. */
  readonly choices: Choices
  /** The settings of a new device. */
  readonly defaults: SettingsModel
  readonly uploadResolutionRules: readonly UploadResolutionRule[]
  /** The numbers of the detection zones. Only set for 360° cameras. */
  readonly zones?: readonly number[]
  /** The shortest and longest photo delay that the user can set, in seconds. */
  readonly photoDelay?: { readonly min: number; readonly max: number }
  /**
   * The longest distance at which the camera detects animals. Determines the size of the camera's area on the heat map.
   */
  readonly detectionRangeFeet?: number
  readonly maxNameLength: number
  readonly hasZoneDetection: boolean
  readonly defaultLocation: LocationCoordinates
  /**
   * Set for devices about which the vendor has published no details. For them, `choices` are only suggestions: the app
   * shows any value that the device reports, and hides settings that the device doesn't report.
   */
  readonly isUndocumented?: true
}

const upTo = (last: number) => Array.from({ length: last }, (_, index) => index + 1)
const midnight = { hour: 0, minute: 0 }

const commonChoices: Choices = {
  timeFormat: ['clock12h', 'clock24h'],
  temperatureUnits: ['fahrenheit', 'celsius'],
}
const commonDefaults: SettingsModel = { transmit: true, timeFormat: 'clock12h', temperatureUnits: 'fahrenheit' }
const defaultLocation: LocationCoordinates = { lon: -100, lat: 32 }

const cameraChoices: Choices = {
  ...commonChoices,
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
  ...commonDefaults,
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
  defaultLocation: defaultLocation,
  isUndocumented: true,
}

const { isUndocumented: _, ...documentedCamera } = camera
const { burstInterval: _interval, ...withoutIntervals } = cameraChoices
const { burstInterval: _first, ...defaultsWithoutIntervals } = cameraDefaults
const { timeLapseDelay, timeLapseStart, timeLapseStop, onDemand, ...firstCameraDefaults } = defaultsWithoutIntervals
const allZones = upTo(6)
const camera360 = {
  ...documentedCamera,
  choices: {
    ...withoutIntervals,
    captureMode: ['panoramic360', 'panoramic180', 'focusShot', 'video', 'timeLapse'],
    photoResolution: ['photo4mp', 'photo8mp', 'photo16mp', 'photo36mp'],
    batteryType: ['alkaline', 'lithium', 'lithiumCartridge'],
  },
  defaults: { ...defaultsWithoutIntervals, captureMode: 'panoramic360', activeZones: allZones },
  zones: allZones,
  photoDelay: { min: 2, max: 3599 },
} as const

/**
 * The possible settings for each kind of device. To find out the kind of a model, use
 * `getDeviceModelProperties(model).settings`.
 */
const factories: Readonly<Record<DeviceModelsWithSameSettings, Omit<SettingFactory, 'hasZoneDetection'>>> = {
  camera,
  first: {
    ...documentedCamera,
    choices: {
      ...withoutIntervals,
      captureMode: ['image'],
      photoResolution: ['photo4mp', 'photo8mp', 'photo16mp', 'photo26mp'],
      photoBurst: upTo(6),
    },
    defaults: firstCameraDefaults,
    maxNameLength: 13,
  },
  withFirmwareChoice: {
    ...documentedCamera,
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
    detectionRangeFeet: 100,
    maxNameLength: 13,
  },
  withLevels: {
    ...documentedCamera,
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
  other360: { ...camera360, isUndocumented: true },
  feeder: {
    choices: {
      timeFormat: commonChoices.timeFormat,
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
    defaultLocation: defaultLocation,
  },
  weatherStation: {
    choices: {
      ...commonChoices,
      uploadFrequency: ['every15Mins', 'every30Mins', 'hourly', 'every4Hours', 'twicePerDay', 'oncePerDay'],
    },
    defaults: { ...commonDefaults, uploadFrequency: 'hourly' },
    uploadResolutionRules: [],
    maxNameLength: 20,
    defaultLocation: defaultLocation,
    isUndocumented: true,
  },
}

const factoryCache = new Map<Model, SettingFactory>()

export function settingFactoryOf(model: Model): SettingFactory {
  const cached = factoryCache.get(model)
  if (cached) return cached
  const { settings = 'camera', detectionFrom } = getDeviceModelProperties(model)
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
  factoryCache.set(model, factory)
  return factory
}

/**
 * Whether the settings belong to a device of the vendor's second brand. Only these devices have the setting
 * `immediate`.
 */
export const isSisterBrandDevice = ({ immediate }: SettingsModel): boolean => immediate !== undefined

/** The settings of a new device, without those that depend on its firmware. */
export const getDefaultDeviceSettings = ({ defaults, uploadResolutionRules }: SettingFactory): SettingsModel => ({
  ...defaults,
  uploadResolution: uploadResolutionRules.find(rule => rule.isDefault && !rule.minFirmware && !rule.maxFirmware)
    ?.resolution,
})

/** The upload resolutions of a firmware version. If a device doesn't report its version, the oldest is assumed. */
const rulesFor = (factory: SettingFactory, firmware = '0.0.0') =>
  factory.uploadResolutionRules.filter(
    ({ minFirmware, maxFirmware }) =>
      (minFirmware === undefined || compareVersions(firmware, minFirmware) >= 0) &&
      (maxFirmware === undefined || compareVersions(firmware, maxFirmware) <= 0),
  )

export const allowedUploadResolutions = (factory: SettingFactory, firmware: string | undefined) =>
  rulesFor(factory, firmware).map(({ resolution }) => resolution)

export const defaultUploadResolution = (factory: SettingFactory, firmware: string | undefined) =>
  rulesFor(factory, firmware).find(({ isDefault }) => isDefault)?.resolution

/**
 * Returns how many detection zones a camera has. A zone is a direction in which the camera detects motion and takes a
 * photo.
 */
export function getDetectionZoneCount({ choices: { captureMode = [] } }: SettingFactory): 1 | 3 | 6 {
  if (captureMode.includes('panoramic360')) return 6
  return captureMode.includes('panoramic180') ? 3 : 1
}
