/*
 * Checks what the device kind functions derive from a model's properties, including the defaults
 * for properties that a model doesn't set. Codes pass through `modelFromCode` first, or come
 * straight from `deviceModelCodes`.
 */
import { expect, it } from 'vitest'
import {
  cameraSeriesOf,
  deviceKindName,
  deviceTypeOf,
  has4KVideo,
  hasInternalStorage,
  supportsHqRequest,
  supportsLiveView,
} from './device_kind'
import { deviceModelCodes, modelFromCode } from './product_model_and_device_type'

// The three flags are high quality requests, live view and internal storage, in this order.
it.each([
  ['527', 'feeder', 'Feeder', false, false, false],
  ['420', 'weatherStation', 'Weather Station', false, false, false],
  ['402', 'camera', '360 camera', true, false, false],
  ['503', 'camera', 'non-360 camera', true, true, true],
  ['500', 'camera', 'non-360 camera', true, false, true],
  ['408', 'camera', 'non-360 camera', true, true, false],
  ['8', 'camera', 'non-360 camera', false, false, false],
  ['other', 'camera', 'non-360 camera', false, false, false],
])('the model %s is a %s, reported as "%s"', (code, type, kindName, hasHq, hasLiveView, isInternal) => {
  const model = modelFromCode(code)
  expect([deviceTypeOf(model), deviceKindName(model)]).toEqual([type, kindName])
  expect([supportsHqRequest(model), supportsLiveView(model), hasInternalStorage(model)]).toEqual([
    hasHq,
    hasLiveView,
    isInternal,
  ])
})

// "0527" must give "other" although it equals 527 as a number, so converting the text to a number
// isn't enough.
it('identifies a model only by its exact code', () => {
  expect([modelFromCode(527), modelFromCode(''), modelFromCode('99999'), modelFromCode('0527')]).toEqual([
    527,
    'other',
    'other',
    'other',
  ])
})

it('lists the models that record in 4K', () => {
  // `toEqual` also compares the order, so these codes must be in the order of `deviceModelCodes`.
  const codes = [9, 306, 309, 500, 502, 503, 528, 535, 603, 703, 708, 709, 711]
  expect(deviceModelCodes.filter(has4KVideo)).toEqual(codes)
})

// A new model without a series fails here until its code is added to the list.
it('has a series for all models except these', () => {
  const without = deviceModelCodes.filter(code => cameraSeriesOf(code) === undefined)
  expect(without).toEqual([2, 304, 412, 420, 511, 526, 527, 531, 711, 738])
})
