/*
 * Checks how server data becomes an `AppCameraModel`, from parsing to the merged result. The
 * helpers `device` and `plan` parse raw input with the real schemas, so these tests cover the
 * schemas' defaults as well as the conversion. Most cases pass a device plus one detail, such as a
 * status or a plan, to `fromCameraModel` and compare only the fields that this detail affects.
 * Time spans and SIM states are tested directly through their own functions.
 */
import { expect, it } from 'vitest'
import { CameraModel } from './camera_model'
import { CameraPlanModel } from './camera_plan_model'
import { isLiveViewTimeLow } from './camera_subscription'
import { CameraStatusModel, FeederStatusModel, RwsStatusModel } from './device_status'
import { hasNoWeatherMeasurements } from './device_weather'
import { FeederStateModel } from './feeder_state'
import { effectiveSimState, fromCameraModel } from './from_camera_model'
import { parseTimeSpan } from './time_span'

/**
 * The spread comes last, so a test can replace any of these fields, even with null or undefined.
 */
const device = (more = {}) =>
  CameraModel.parse({ deviceId: 9, physicalDeviceIdentifier: '503_1', name: 'Creek', deviceModel: '503', ...more })
const plan = (more = {}) => CameraPlanModel.parse(more)
/**
 * `isAllInOneSim` makes the SIM state depend on the cards. The category 'Ridge' is also what the
 * live view test's firmware requirement refers to.
 */
const deviceType = { category: 'Ridge', deviceTypeName: 'Ridge [503]', isAllInOneSim: true, model: '503' }

it('uses defaults for missing and unknown values', () => {
  // Each of these three names is unrecognized, and each must fall back to its own default instead
  // of failing the whole parse.
  const camera = device({ deviceModel: '9999', lifecycleState: 'Dreaming', isForeign: true, accessRights: 'Most' })
  expect(camera).toMatchObject({ deviceModel: 'other', lifecycleState: 'unknown', accessRights: 'viewOnly' })
  expect(fromCameraModel(camera)).toMatchObject({
    id: '503_1',
    cloudId: 9,
    imei: 'Unknown',
    email: '',
    signal: 'unknown',
    battery: 'unknown',
    hasSubscription: false,
    sharedWith: [],
    is4K: false,
  })
  // Without a status or a feeder state, the activity stays undefined. It must not become 'off',
  // which would mean that requests are switched off.
  expect(fromCameraModel(camera).onDemandState).toBeUndefined()
  // A missing or blank name is replaced by the original identifier, or by the physical one if
  // there is no original identifier.
  expect(fromCameraModel(device({ name: null })).name).toBe('503_1')
  expect(fromCameraModel(device({ name: ' ', originalDeviceIdentifier: '86001' })).name).toBe('86001')
})

it('reads the status of each kind of device', () => {
  const shared = {
    firmwareVersion: '1.2',
    signalStrength: 'Good',
    batteryLevelBar: 'Level_45',
    lastSyncDateUnixTime: 7,
  }
  // 'Dancing' isn't a known state and should read as 'off'. The free space of 99.9 should be
  // rounded down to 99.
  const camera = CameraStatusModel.parse({
    ...shared,
    externalBatteryLevel: 80,
    externalBatteryLevelBar: 'Bar_3',
    sdCardFreeSpace: 99.9,
    deviceState: { onDemandState: 'Dancing', newPhotoCounter: 3.0 },
  })
  // The two external battery fields swap names on the way: the number 80 ends up in `solar`, and
  // the bar in `externalBatteryLevel`.
  expect(fromCameraModel(device(), { status: camera })).toMatchObject({
    firmware: '1.2',
    signal: 'good',
    battery: 'level45',
    lastSyncTimestamp: 7,
    solar: 80,
    externalBatteryLevel: 'bar3',
    sdCardFreeSpace: 99,
    onDemandState: 'off',
    newPhotoCounter: 3,
  })

  const feeder = FeederStatusModel.parse({
    ...shared,
    deviceId: 9,
    meterBatteryLevel: 50,
    meterBatteryBar: 'Level_55',
    batteryLevel: 70,
    errors: ['MotorJam', 'Homesick'],
  })
  // The input has neither `isConnected` nor `isCalibrated`, so these are the defaults. An
  // unrecognized error is kept as 'unknown', not dropped.
  expect(feeder).toMatchObject({ isConnected: true, isCalibrated: false, errors: ['clog', 'unknown'] })
  // `feederBattery` comes from the meter's bar, while `batteryPercentage` is the 70 of
  // `batteryLevel`, not the meter's 50.
  expect(fromCameraModel(device(), { status: feeder })).toMatchObject({
    signal: 'good',
    batteryPercentage: 70,
    feederBattery: 'level55',
  })

  const station = RwsStatusModel.parse({ ...shared, icon: 'sun', pressure: 1013 })
  const { weatherData } = fromCameraModel(device(), { status: station })
  // 1013 / 33.8639 is about 29.914, which is within the 0.005 that two digits allow.
  expect(weatherData?.pressure).toBeCloseTo(29.91, 2)
  expect(weatherData && hasNoWeatherMeasurements(weatherData)).toBe(false)
  // Pressure was the only current reading. The icon and the sync time are still there, but they
  // don't count as measurements.
  expect(hasNoWeatherMeasurements({ ...weatherData, pressure: undefined } as never)).toBe(true)
})

it('ignores an unknown battery level', () => {
  // One unreadable field becomes undefined, and the rest of the status is still read.
  const status = CameraStatusModel.parse({ signalStrength: 'Good', externalBatteryLevelBar: 'Bar_9' })
  expect(status).toMatchObject({ signalStrength: 'good', externalBatteryLevelBar: undefined })
})

it.each([
  [{ onDemandState: 'Pending' }, 'onDemandPending'],
  [{}, 'onDemandEnabled'],
  [{ onDemandState: 'Asleep' }, 'off'],
])("prefers a feeder's state %j to the state in its status", (state, onDemandState) => {
  // This status alone would give 'photoRequested'. The feeder's state is merged after it and has
  // to win in each row.
  const status = CameraStatusModel.parse({ deviceState: { onDemandState: 'PhotoRequested' } })
  const feeder = fromCameraModel(device(), { status, feederStateModel: FeederStateModel.parse(state) })
  expect(feeder.onDemandState).toBe(onDemandState)
})

// A limit is reached as soon as either photos or videos have 0 left. In the last row, 'Image' has
// no `leftLimit` and so no limit, and the used-up 'HDPhoto' counter isn't consulted.
it.each([
  [[{ counterName: 'Image', leftLimit: 5 }], false],
  [
    [
      { counterName: 'Image', leftLimit: 5 },
      { counterName: 'Video', leftLimit: 0 },
    ],
    true,
  ],
  [
    [
      { counterName: 'Image', used: 3 },
      { counterName: 'HDPhoto', leftLimit: 0 },
    ],
    false,
  ],
])('detects a reached plan limit with %j', (transmissionInfo, isLimitReached) => {
  const subscription = plan({ transmissionInfo })
  expect(fromCameraModel(device(), { subscription }).isLimitReached).toBe(isLimitReached)
  // A feeder takes no photos, so it can't reach a photo limit.
  expect(fromCameraModel(device({ deviceModel: '527' }), { subscription }).isLimitReached).toBe(false)
})

it.each([
  ['Active', true, false],
  ['ExpiringActive', true, true],
  ['Reactivation', false, false],
  [undefined, true, false],
])(
  'detects whether a plan with the status %s is active or can be reactivated',
  (status, hasSubscription, canBeReactivated) => {
    // Without a status, `plan` gets undefined and parses `{}`. That is a plan of unknown status,
    // which still counts as a subscription.
    const subscription = plan(status && { cameraPlan: { id: 1, status } })
    expect(fromCameraModel(device(), { subscription })).toMatchObject({ hasSubscription, canBeReactivated })
  },
)

it('reads the live view allowance from the plan', () => {
  const firmwareCompatibilities = [{ deviceType: 'Ridge', minFirmwareVersion: '3.1' }]
  const features = [{ featureId: 2, name: 'LiveView', price: 5, firmwareCompatibilities }]
  // The plan includes the live view feature, and its id 2 is also listed as a booked extension.
  // '00:16:40' is 16 * 60 + 40 = 1000 seconds.
  const bought = plan({
    basicPlan: { id: 3, name: 'Unlimited', displayName: 'Unlimited +', features },
    featureExtensionSubscription: [2],
    liveViewDuration: '00:16:40',
    liveViewDurationUsed: 400,
  })
  const { subscription } = fromCameraModel(device({ deviceType }), { subscription: bought })
  expect(subscription).toMatchObject({
    liveViewSupported: true,
    liveViewSubscriptionEnabled: true,
    liveViewFirmwareMinVersion: '3.1',
    liveViewDuration: 1000,
  })
  // 1000 - 400 leaves 600 seconds, which is just low enough. With 399 used, 601 seconds are left
  // and the time isn't low.
  expect(isLiveViewTimeLow(subscription)).toBe(true)
  expect(isLiveViewTimeLow(subscription && { ...subscription, liveViewDurationUsed: 399 })).toBe(false)
})

// Covers a leading day count, a minus sign, fractions that are rounded down, and plain seconds as
// text or number. Unreadable input gives undefined, not 0.
it.each([
  ['01:30:00', 5400],
  ['1.00:00:00', 86_400],
  ['-00:05:00', -300],
  ['00:00:10.5000000', 10],
  ['90', 90],
  [90.7, 90],
  ['soon', undefined],
  [null, undefined],
])('the time span %j is %j seconds', (span, seconds) => expect(parseTimeSpan(span)).toBe(seconds))

// The worst card decides, wherever it is in the list. An empty list and a missing list differ: the
// first is 'unknown', the second a failed activation.
it.each([
  [['Activated', 'Deactivation'], 'deactivation'],
  [['Activated', 'Activated'], 'activated'],
  [['Activation', 'ActivationFailed'], 'activationFailed'],
  [[], 'unknown'],
  [undefined, 'activationFailed'],
])('an all-in-one device with cards %j is %s', (states, simState) => {
  const simCards = states?.map(status => ({ imei: '1', iccid: '2', status, isInUse: true }))
  // The conditional spread leaves the key out entirely if there are no cards.
  const registered = { deviceType, simStatus: 'Activated', ...(simCards && { simCards }) }
  expect(effectiveSimState(device(registered))).toBe(simState)
  // Without a device type, the device doesn't count as all-in-one, so its own `simStatus` applies
  // and the cards are ignored.
  expect(effectiveSimState(device({ ...registered, deviceType: undefined }))).toBe('activated')
})
