import { reportWarning } from '../../../kernel/error_reporting'
import type { DeviceSettingsAndAppliedState, SettingsStatus } from '../../../models/camera/device_settings_from_server'
import { defineServerEnum } from '../../../models/json_schemas'
import type { TimeOfDay } from '../../../utils/date_formats'
import {
  formatMinutesSeconds,
  parseMinutesSeconds,
  parseTimeOfDay,
  serializeTimeOfDay,
} from '../../../utils/setting_value_formats'

// Every enum has a member `undefined` for values that this version of the app doesn't know. They are shown as unknown,
// and never sent.

export const OperatingMode = defineServerEnum({
  always: 'alwaysOn',
  scheduled: 'scheduled',
  day: 'day',
  night: 'night',
  alwaysActive: '24h',
  undefined: 'undefined',
})
export const ManageStorageType = defineServerEnum({
  saveToCard: 'saveToCard',
  dvrMode: 'dvrMode',
  deleteAfterUpload: 'deleteAfterUpload',
  undefined: 'undefined',
})
export const TimeFormat = defineServerEnum({ clock24h: '24H', clock12h: '12H', undefined: 'undefined' })
export const UploadFrequency = defineServerEnum({
  hourly: 'hourly',
  instant: 'instant',
  instantGroup: 'instantGroup',
  oncePerDay: 'oncePerDay',
  twicePerDay: 'twicePerDay',
  every15Mins: 'every15Mins',
  every30Mins: 'every30Mins',
  every4Hours: 'every4Hours',
  undefined: 'undefined',
})
export const UploadResolution = defineServerEnum({
  resolutions1280x720: '1280x720',
  resolutions640x360: '640x360',
  resolutions480x270: '480x270',
  high: 'high',
  low: 'low',
  undefined: 'undefined',
})
export const TemperatureUnits = defineServerEnum({
  celsius: 'celsius',
  fahrenheit: 'fahrenheit',
  undefined: 'undefined',
})
export const PirRange = defineServerEnum({
  extended: 'extended',
  standard: 'standard',
  progressive: 'progressive',
  nearField: 'nearField',
  undefined: 'undefined',
})
export const ReduceBlur = defineServerEnum({
  standard: 'standard',
  advanced: 'advanced',
  progressive: 'progressive',
  undefined: 'undefined',
})
export const PhotoResolution = defineServerEnum({
  photo4mp: '4MP',
  photo8mp: '8MP',
  photo16mp: '16MP',
  photo20mp: '20MP',
  photo22mp: '22MP',
  photo24mp: '24MP',
  photo26mp: '26MP',
  photo30mp: '30MP',
  photo32mp: '32MP',
  photo36mp: '36MP',
  photo38mp: '38MP',
  photo40mp: '40MP',
  photo42mp: '42MP',
  photo46mp: '46MP',
  photo48mp: '48MP',
  photo50mp: '50MP',
  photo56mp: '56MP',
  undefined: 'undefined',
})
export const CaptureMode = defineServerEnum({
  image: 'image',
  timeLapse: 'timelapse',
  video: 'video',
  panoramic360: '360Panoramic',
  panoramic180: '180Panoramic',
  focusShot: 'focusShot',
  undefined: 'undefined',
})
export const Sensitivity = defineServerEnum({
  high: 'high',
  low: 'low',
  level1: '1',
  level2: '2',
  level3: '3',
  level4: '4',
  level5: '5',
  level6: '6',
  level7: '7',
  level8: '8',
  level9: '9',
  level10: '10',
  undefined: 'undefined',
})
export const BatteryType = defineServerEnum({
  alkaline: 'alkaline',
  lithium: 'lithium',
  lithiumCartridge: 'lithiumCartridge',
  lead12Volt: 'Lead12Volt',
  lead6Volt: 'Lead6Volt',
  lithium12Volt: 'Lithium12Volt',
  lithium6Volt: 'Lithium6Volt',
  none: 'none',
  undefined: 'undefined',
})
const FeedingType = defineServerEnum({
  crackedCorn: 'crackedCorn',
  wholeCorn: 'wholeCorn',
  proteinPellets: 'proteinPellets',
  blend: 'blend',
  undefined: 'undefined',
})
export const FalseTrigger = defineServerEnum({ off: 'off', lite: 'lite', smart: 'smart', undefined: 'undefined' })

type MemberOf<Enum extends { readonly members: readonly string[] }> = Enum['members'][number]
export type OperatingMode = MemberOf<typeof OperatingMode>
export type UploadFrequency = MemberOf<typeof UploadFrequency>
export type UploadResolution = MemberOf<typeof UploadResolution>
export type PhotoResolution = MemberOf<typeof PhotoResolution>
export type CaptureMode = MemberOf<typeof CaptureMode>
export type Sensitivity = MemberOf<typeof Sensitivity>
export type BatteryType = MemberOf<typeof BatteryType>
export type FalseTrigger = MemberOf<typeof FalseTrigger>

/**
 * Converts a setting from and to the server's format. `read` returns undefined for an invalid value. If `write` returns
 * undefined, the setting isn't sent, so it stays unchanged on the device.
 */
interface Field<T> {
  readonly key: string
  readonly read: (wire: unknown) => T | undefined
  readonly write: (value: T) => unknown
}

const asIs =
  <T>(isValid: (wire: unknown) => wire is T) =>
  (key: string): Field<T> => ({ key, read: wire => (isValid(wire) ? wire : undefined), write: value => value })
const text = asIs((wire): wire is string => typeof wire === 'string')
const flag = asIs((wire): wire is boolean => typeof wire === 'boolean')
const integer = (key: string): Field<number> => ({
  key,
  read: wire => (typeof wire === 'number' ? Math.trunc(wire) : undefined),
  write: value => value,
})
const parsed = <T>(key: string, parse: (text: string) => T, write: (value: T) => string): Field<T> => ({
  key,
  read: wire => (typeof wire === 'string' && wire.includes(':') ? parse(wire) : undefined),
  write,
})
const clock = (key: string): Field<TimeOfDay> => parsed(key, parseTimeOfDay, serializeTimeOfDay)

const choice = <Member extends string>(
  key: string,
  { fromWire, toWire }: { fromWire: (wire: unknown) => Member | undefined; toWire: (member: Member) => unknown },
): Field<Member> => ({
  key,
  read: wire => fromWire(wire) ?? (typeof wire === 'string' ? fromWire('undefined') : undefined),
  write: member => (member === 'undefined' ? undefined : toWire(member)),
})

const zoneNumbers: Field<readonly number[]> = {
  key: 'activeZone',
  read: wire => {
    const numbers = String(wire).split(',').map(Number.parseFloat).filter(Number.isInteger)
    return numbers.length > 0 ? numbers : undefined
  },
  write: zones => (zones.length > 0 ? zones.join(',') : undefined),
}
const zoneCells: Field<readonly (readonly number[])[]> = {
  key: 'detectionZones',
  read: wire =>
    Array.isArray(wire) && wire.every(Array.isArray) ? wire.map(cells => cells.map(Number).map(Math.trunc)) : undefined,
  write: zones => zones,
}

const fields = {
  scheduling: text('scheduling'),
  immediate: flag('immediate'),
  active: choice('active', OperatingMode),
  manageStorage: choice('manageStorage', ManageStorageType),
  timeFormat: choice('timeFormat', TimeFormat),
  operating: choice('operatingMode', OperatingMode),
  informationBar: flag('informationBar'),
  operatingStart: clock('operatingHoursStart'),
  operatingEnd: clock('operatingHoursEnd'),
  uploadFrequency: choice('uploadFrequency', UploadFrequency),
  uploadResolution: choice('uploadResolution', UploadResolution),
  uploadTime: clock('uploadTime'),
  temperatureUnits: choice('temperatureUnits', TemperatureUnits),
  transmit: flag('transmit'),
  dvrMode: flag('dvrMode'),
  photoBurst: integer('photoBurst'),
  burstInterval: integer('burstInterval'),
  activeZones: zoneNumbers,
  pirRange: choice('pirRange', PirRange),
  reduceBlur: choice('reduceBlur', ReduceBlur),
  firmwareUploadRequired: flag('firmwareUploadRequired'),
  photoResolution: choice('resolutionPhoto', PhotoResolution),
  captureMode: choice('mode', CaptureMode),
  photoDelay: integer('delayPhoto'),
  timeLapseDelay: parsed('timeLapseDelay', parseMinutesSeconds, formatMinutesSeconds),
  timeLapseStart: clock('timeLapseStart'),
  timeLapseStop: clock('timeLapseStop'),
  videoResolution: text('videoResolution'),
  videoLength: integer('videoLength'),
  videoAudio: flag('enableAudio'),
  sensitivity: choice('sensitivity', Sensitivity),
  batteryType: choice('batteryType', BatteryType),
  onDemand: flag('onDemandMode'),
  sdFormatRequired: flag('sdFormatRequired'),
  debugLog: flag('debugLog'),
  feedingType: choice('cornType', FeedingType),
  buckSpot: flag('buckSpot'),
  falseTrigger: choice('falseTrigger', FalseTrigger),
  detectionZones: zoneCells,
}

type Fields = typeof fields
export type DeviceSettingKey = keyof Fields
/** The settings of a device. A setting is undefined if the device doesn't have it or doesn't report it. */
export type SettingsModel = {
  readonly [Member in DeviceSettingKey]?: (Fields[Member] extends Field<infer T> ? T : never) | undefined
}
export type SettingValue<Member extends DeviceSettingKey> = NonNullable<SettingsModel[Member]>

export const deviceSettingKeys = Object.keys(fields) as DeviceSettingKey[]

/**
 * Reads settings from JSON. Three settings get a default value if they are missing. Invalid values are left out,
 * without affecting other settings.
 */
export function parseSettingsWithDefaults(json: Readonly<Record<string, unknown>>): SettingsModel {
  const {
    transmit = true,
    firmwareUploadRequired = false,
    sdFormatRequired = false,
    ...others
  } = parseSettingsWithoutDefaults(json)
  return { transmit, firmwareUploadRequired, sdFormatRequired, ...others }
}

export function parseSettingsWithoutDefaults(json: Readonly<Record<string, unknown>>): SettingsModel {
  const read = deviceSettingKeys.map(member => {
    const { key, read } = fields[member] as Field<unknown>
    const wire = json[key] ?? undefined
    const value = wire === undefined ? undefined : read(wire)
    if (wire !== undefined && value === undefined) reportWarning(`Invalid value of the device setting "${key}"`)
    return [member, value]
  })
  return withoutUndefined(read)
}

export function serializeDeviceSettings(settings: SettingsModel): Readonly<Record<string, unknown>> {
  const written = deviceSettingKeys.map(member => {
    const { key, write } = fields[member] as Field<unknown>
    const value = settings[member]
    return [key, value === undefined ? undefined : write(value)]
  })
  return withoutUndefined(written)
}

const withoutUndefined = (
  entries: readonly (readonly unknown[])[],
): SettingsModel & Readonly<Record<string, unknown>> =>
  Object.fromEntries(entries.filter(([, value]) => value !== undefined))

/**
 * One-time actions, such as formatting the memory card. They are only sent when the user requests them: if every change
 * contained them, the device would repeat them.
 */
const onceOnly: readonly DeviceSettingKey[] = ['sdFormatRequired', 'firmwareUploadRequired']
/** Settings that are never sent, so that they stay unchanged on the device. */
const neverSent: readonly DeviceSettingKey[] = ['transmit', 'videoResolution', 'debugLog']

export const getDefinedSettingKeys = (change: SettingsModel): readonly DeviceSettingKey[] =>
  deviceSettingKeys.filter(member => change[member] !== undefined)

/**
 * Whether the change contains a one-time action. Such actions do harm if they are delayed or repeated. For example,
 * formatting the memory card again would erase newer photos.
 */
export const isChangeUnsafeToRepeat = (change: SettingsModel): boolean =>
  getDefinedSettingKeys(change).some(member => onceOnly.includes(member))

/** The request for a change: the settings that the device has reported, with the change applied. */
export function createSettingsUpdateRequest(
  reported: SettingsModel,
  change: SettingsModel,
): Readonly<Record<string, unknown>> {
  const isOmitted = (member: DeviceSettingKey) =>
    neverSent.includes(member) || (onceOnly.includes(member) && change[member] === undefined)
  const omitted = Object.fromEntries(deviceSettingKeys.filter(isOmitted).map(member => [member, undefined]))
  return serializeDeviceSettings({ ...reported, ...change, ...omitted })
}

/** A device's settings and whether the device has applied them. */
export interface StatusSettingsModel {
  readonly settings: SettingsModel
  readonly status: SettingsStatus
  readonly timestampMs: number
  /** Settings that the device hasn't applied yet, as far as that's known. */
  readonly onTheWay: readonly DeviceSettingKey[]
}

/**
 * Converts the settings that the server has returned. Missing settings get the default values in `defaults`. Without
 * `defaults`, they are undefined.
 */
export function statusSettingsFromValues(
  values: DeviceSettingsAndAppliedState | undefined,
  defaults?: SettingsModel,
): StatusSettingsModel {
  if (!values) return { settings: { transmit: true }, status: 'empty', timestampMs: 0, onTheWay: [] }
  const reported = Object.fromEntries(values.values)
  const settings = defaults
    ? parseSettingsWithDefaults({ ...serializeDeviceSettings(defaults), ...reported })
    : parseSettingsWithoutDefaults(reported)
  // Some devices report one-time actions only while they are pending, so there is no earlier value to compare with.
  const isPendingAction = (member: DeviceSettingKey) =>
    values.status === 'pending' && onceOnly.includes(member) && settings[member] === true
  return {
    settings,
    status: values.status,
    timestampMs: values.timestampMs,
    onTheWay: deviceSettingKeys.filter(member => values.onTheWay.has(fields[member].key) || isPendingAction(member)),
  }
}
