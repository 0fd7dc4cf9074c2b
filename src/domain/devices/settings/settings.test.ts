/*
 * Checks the rules that decide which settings a device has, shows, accepts and passes on to
 * another one. Settings reach these tests by two routes: `device` starts from a model's defaults,
 * while `reportedDevice` sends a server answer through parsing, merging and sanitizing. In both,
 * the model number selects the factory, which supplies the possible values for the expectations.
 * The tests share no mutable state, so their order doesn't matter.
 */
import { describe, expect, it } from 'vitest'
import { ListValuesModel, mergeAppliedAndPendingSettings } from '../../../models/camera/device_settings_from_server'
import type { Model } from '../../../models/camera/product_model_and_device_type'
import { allowedUploadResolutions, defaultUploadResolution, settingFactoryOf } from './setting_factory'
import { photoBurstOptions, resolveIncompatibleSettings } from './setting_options'
import {
  canImportSetting,
  copyCompatibleSettings,
  type DeviceWithSettings,
  findSettingImportProblem,
  isSettingShown,
  type Settings,
} from './settings'
import {
  createSettingsUpdateRequest,
  parseSettingsWithDefaults,
  type SettingsModel,
  serializeDeviceSettings,
  statusSettingsFromValues,
} from './settings_model'
import { parseAndSanitizeDeviceSettings, sanitizeDeviceSettings } from './settings_validation'

/**
 * Lays `settings` over the model's defaults. A key given as undefined still replaces its default,
 * which is how a row below gets a camera without a capture mode.
 */
const device = (model: Model, settings: SettingsModel = {}, firmware?: string): DeviceWithSettings => ({
  model,
  firmware,
  factory: settingFactoryOf(model),
  settings: { ...settingFactoryOf(model).defaults, ...settings },
})
const reported = (settings: SettingsModel) => ({ settings, status: 'applied', timestampMs: 0, onTheWay: [] }) as const
const group = (status: string, timestamp: number, values: object) => ({
  status,
  timestamp,
  values: Object.entries(values).map(([key, value]) => ({ key, value })),
})

describe('settings from the server', () => {
  it('include pending changes, and mark them', () => {
    const { deviceSettings } = ListValuesModel.parse({
      deviceSettings: [
        group('Applied', 5, { photoBurst: 1, dvrMode: true }),
        group('Pending', 3, { photoBurst: 3, dvrMode: true, sdFormatRequired: true }),
      ],
    })
    const { settings, ...status } = statusSettingsFromValues(mergeAppliedAndPendingSettings(deviceSettings), {
      videoLength: 10,
    })
    // `photoBurst` goes from 1 to 3 and `sdFormatRequired` exists only in the pending group, so
    // both are on the way. `dvrMode` is equal in both groups and isn't listed. The time is 5, not
    // the pending group's 3.
    expect(status).toEqual({ status: 'pending', timestampMs: 5, onTheWay: ['photoBurst', 'sdFormatRequired'] })
    expect(settings).toMatchObject({ photoBurst: 3, dvrMode: true, videoLength: 10 })
    expect(statusSettingsFromValues(mergeAppliedAndPendingSettings([]), { videoLength: 10 })).toMatchObject({
      settings: { transmit: true },
      status: 'empty',
    })
  })

  it('are read and written in the format of the devices, without invalid values', () => {
    const json = {
      operatingHoursStart: '08:05',
      timeLapseDelay: '02:05',
      activeZone: '1,3',
      mode: '360Panoramic',
      sensitivity: '7',
      enableAudio: false,
      detectionZones: [[1, 2]],
    }
    const odd = { cornType: 'straw', falseTrigger: 'sometimes', photoBurst: 'three', timeLapseStart: 'noon' }
    const settings = parseSettingsWithDefaults({
      ...json,
      ...odd,
      transmit: false,
      videoResolution: '640x360',
      debugLog: true,
    })
    // '02:05' is read as 2 * 60 + 5 = 125. An unknown choice becomes the string 'undefined', which
    // `isReported` treats like a missing value.
    expect(settings).toMatchObject({ timeLapseDelay: 125, falseTrigger: 'undefined', transmit: false })
    // Compares the whole request, so this also checks what is left out: the odd values,
    // `videoResolution`, `debugLog`, and `transmit`, although it was parsed.
    expect(createSettingsUpdateRequest(settings, {})).toEqual(json)
  })
})

it('formats the storage and updates the firmware only if the user requests it', () => {
  const settings = { sdFormatRequired: true, firmwareUploadRequired: false, dvrMode: true }
  // The current settings ask for formatting but the change doesn't, so the request omits it.
  // Otherwise, a later, unrelated change would format the card again.
  expect(createSettingsUpdateRequest(settings, { dvrMode: false })).toEqual({ dvrMode: false })
  expect(createSettingsUpdateRequest(settings, { sdFormatRequired: true })).toEqual({
    sdFormatRequired: true,
    dvrMode: true,
  })
})

describe('corrects in reported settings', () => {
  // The columns are the title, the model, the reported settings and what they must become. Delays
  // out of range move to a permitted value: 1 becomes 5 for model 0, and 3600 becomes 30 for model
  // 9.
  it.each<[string, Model, SettingsModel, SettingsModel]>([
    ['a delay that is too short', 0, { photoDelay: 1 }, { photoDelay: 5 }],
    ['a delay that is too long', 9, { timeLapseDelay: 3600 }, { timeLapseDelay: 30 }],
    ['a choice that the kind doesn’t have', 0, { photoResolution: 'photo56mp' }, { photoResolution: 'photo8mp' }],
    [
      'nothing if the model has no published details',
      300,
      { photoResolution: 'photo56mp' },
      { photoResolution: 'photo56mp' },
    ],
    ['nothing if the value is unknown to the app', 0, { reduceBlur: 'undefined' }, { reduceBlur: 'undefined' }],
    ['a setting that the kind doesn’t have', 0, { sensitivity: 'level5' }, { sensitivity: undefined }],
    ['zones that don’t exist', 402, { activeZones: [1, 7] }, { activeZones: [1, 2, 3, 4, 5, 6] }],
  ])('%s', (_, model, settings, expected) => {
    expect(sanitizeDeviceSettings(reported(settings), model, undefined).settings).toMatchObject(expected)
  })

  it('selects all cells of zones that a camera doesn’t report', () => {
    // Zone 1 keeps its single reported cell, and the five missing zones get all 16 cells. A zone
    // missing from the report thus counts as fully selected, not as switched off.
    const { detectionZones } = sanitizeDeviceSettings(reported({ detectionZones: [[1]] }), 509, undefined).settings
    expect(detectionZones?.map(cells => cells.length)).toEqual([1, 16, 16, 16, 16, 16])
  })
})

// The sizes change between 00.95 and 00.96. A camera whose firmware is unknown is treated like one
// with the older firmware.
it.each([
  ['00.95.00', ['resolutions640x360'], 'resolutions640x360'],
  ['00.96.00', ['high', 'low'], 'high'],
  [undefined, ['resolutions640x360'], 'resolutions640x360'],
])('firmware %s sends photos in these sizes', (firmware, allowed, byDefault) => {
  const factory = settingFactoryOf(9)
  expect(allowedUploadResolutions(factory, firmware)).toEqual(allowed)
  expect(defaultUploadResolution(factory, firmware)).toBe(byDefault)
})

// A setting is shown if the capture mode permits it and the device has it. In the first two rows,
// 31.028.113 fails and 30.028.114 passes, so a higher first number doesn't make up for a lower
// last one. An undefined capture mode hides settings that are bound to modes, unlike the string
// 'undefined', which the burst rule lists as a mode.
it.each<[boolean, Settings, DeviceWithSettings]>([
  [false, 'zoneDetection', device(503, {}, '31.028.113')],
  [true, 'zoneDetection', device(503, {}, '30.028.114')],
  [false, 'zoneDetection', device(503)],
  [false, 'zoneDetection', device(300, {}, '30.028.114')],
  [false, 'photoBurst', device(300, { captureMode: 'video' })],
  [false, 'photoBurst', device(300, { captureMode: undefined })],
  [true, 'photoBurst', device(300, { captureMode: 'timeLapse' })],
  [false, 'photoBurst', device(402, { captureMode: 'timeLapse' })],
  [true, 'videoLength', device(300, { captureMode: 'video' })],
  [false, 'videoLength', device(408, { captureMode: 'video' })],
  [false, 'uploadFrequency', device(300, { transmit: false })],
  [false, 'uploadTime', device(420)],
  [true, 'uploadFrequency', device(420)],
  [false, 'onDemand', device(9)],
  [true, 'onDemand', device(527)],
])('shows %s for %s', (isShown, setting, of) => {
  expect(isSettingShown(setting, of)).toBe(isShown)
})

describe('a model without published details', () => {
  // Unlike `device`, this lays no defaults over the settings. An undocumented model has just what
  // it reports, so added defaults would make `isSettingShown` return true for settings that the
  // camera never mentioned.
  const reportedDevice = (model: Model, json: object): DeviceWithSettings => {
    const { deviceSettings } = ListValuesModel.parse({ deviceSettings: [group('Applied', 1, json)] })
    const { settings } = parseAndSanitizeDeviceSettings(
      { model, firmware: undefined },
      mergeAppliedAndPendingSettings(deviceSettings),
    )
    return { model, firmware: undefined, factory: settingFactoryOf(model), settings }
  }
  const camera = { mode: 'image', resolutionPhoto: '40MP', photoBurst: 9, delayPhoto: 2, timeFormat: '24H' }
  // `shownOf` keeps this order, so the expected lists must follow it too.
  const all: readonly Settings[] = [
    ...(['uploadFrequency', 'uploadTime', 'captureMode', 'photoResolution', 'photoBurst', 'burstInterval'] as const),
    ...(['photoDelay', 'reduceBlur', 'batteryType', 'informationBar', 'dvrMode', 'timeFormat', 'operating'] as const),
    ...(['pgvUploadFrequency', 'active', 'temperatureUnits', 'onDemand'] as const),
  ]
  const shownOf = (device: DeviceWithSettings) => all.filter(setting => isSettingShown(setting, device))

  it.each<Model>([300, 528, 409, 709])('has only the reported settings, with the reported values: %s', model => {
    const device = reportedDevice(model, camera)
    expect(device.settings).toMatchObject({ photoResolution: 'photo40mp', photoBurst: 9, photoDelay: 2 })
    // Writing the settings must give back exactly what was read. The detection zones are taken out
    // first, since `camera` contains none.
    expect(serializeDeviceSettings({ ...device.settings, detectionZones: undefined })).toEqual(camera)
    // The battery type is shown without having been reported, because its rule is content with a
    // factory that lists battery types.
    expect(shownOf(device)).toEqual([
      ...(['captureMode', 'photoResolution', 'photoBurst', 'photoDelay', 'batteryType', 'timeFormat'] as const),
    ])
  })

  it('has separate settings if it’s of the second brand', () => {
    const device = reportedDevice(404, { immediate: true, active: 'day', delayPhoto: 2 })
    expect(shownOf(device)).toEqual(['photoDelay', 'batteryType', 'pgvUploadFrequency', 'active'])
  })

  it('shares hardware-dependent settings only with the same model', () => {
    const copied = (target: Model) =>
      copyCompatibleSettings(reportedDevice(608, camera), reportedDevice(target, camera))
    expect(copied(608)).toMatchObject({ photoResolution: 'photo40mp', photoBurst: 9, timeFormat: 'clock24h' })
    // The capture mode can be copied to any camera with the same modes.
    for (const other of [300, 308] as const) {
      // Hardware-dependent settings of an undocumented model are compared by its model number. 608
      // equals neither another number nor a list of values, so resolution, burst and delay stay
      // behind.
      expect(copied(other)).toEqual({ captureMode: 'image', timeFormat: 'clock24h' })
    }
    expect(copied(402)).toEqual({ timeFormat: 'clock24h' })
    // For the model 'other', each call returns a new symbol as the possible values, so even two
    // identical reports don't match.
    const [one, another] = [reportedDevice('other', camera), reportedDevice('other', camera)]
    expect(findSettingImportProblem('photoResolution', one, another)).toBe('otherModel')
    expect(findSettingImportProblem('photoResolution', device(308), device(9))).toBe('otherValues')
  })
})

describe('settings that exclude each other', () => {
  const large = { photoResolution: 'photo30mp' } as const
  // The columns are the device, the change, and the change with its consequences. The setting
  // being changed wins, and the conflicting one gives way. With large photos, a burst of 5 falls
  // to 1, while a burst of 2 may stay and isn't added to the change.
  it.each<[DeviceWithSettings, SettingsModel, SettingsModel]>([
    [device(9, { photoBurst: 5 }), large, { ...large, photoBurst: 1 }],
    [device(9, { photoBurst: 2 }), large, large],
    [device(503, { falseTrigger: 'lite' }), { buckSpot: true }, { buckSpot: true, falseTrigger: 'smart' }],
    [device(503, { buckSpot: true }), { falseTrigger: 'lite' }, { falseTrigger: 'lite', buckSpot: false }],
    [device(503, { falseTrigger: 'smart' }), { buckSpot: true }, { buckSpot: true }],
  ])('%#', (of, change, whole) => {
    expect(resolveIncompatibleSettings(change, of)).toEqual(whole)
  })

  it('allow long bursts of large photos for one model', () => {
    expect(photoBurstOptions(device(9, large)).at(-1)).toBe(3)
    // Replaces the model but keeps the factory of model 9, so the longer burst follows from the
    // model number itself.
    expect(photoBurstOptions({ ...device(9, large), model: 400 }).at(-1)).toBe(9)
  })
})

it('copies the settings that both devices can have', () => {
  const neverCopied = { onDemand: true, batteryType: 'lithium' } as const
  const source = device(308, { sensitivity: 'level3', timeFormat: 'clock24h', photoBurst: 6, ...neverCopied })
  const sameKind = device(305)
  const otherKind = device(9, { reduceBlur: 'advanced' })
  expect(canImportSetting('sensitivity', source, sameKind)).toBe(true)
  expect(canImportSetting('sensitivity', source, otherKind)).toBe(false)
  expect(canImportSetting('photoDelay', source, otherKind)).toBe(false)
  const copied = copyCompatibleSettings(source, sameKind)
  expect(copied).toMatchObject({ sensitivity: 'level3', photoBurst: 6 })
  expect(copied).not.toHaveProperty('onDemand')
  // The source's only value is 'undefined', which counts as not reported. It must not overwrite
  // the target's 'advanced'.
  expect(copyCompatibleSettings({ ...source, settings: { reduceBlur: 'undefined' } }, otherKind)).toEqual({})
})
