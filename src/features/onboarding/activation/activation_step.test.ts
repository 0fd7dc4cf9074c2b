/*
 * Checks the pure decision of what an activation does next, given the server's data about a device
 * and what this attempt has already done. The cases vary a camera built from server-style text and
 * a small set of progress flags, and need no server or timers. The carrier comparison and the
 * conversion of error codes are tested directly as well.
 */
import { expect, test } from 'vitest'
import { CameraModel } from '../../../models/camera/camera_model'
import { getActivationProblemByCode, getNextDeviceActivationStep, isWrongCarrierChosen } from './activation_step'

/**
 * Goes through the model's parser, so the cases can use the server's spelling, such as
 * `TimeoutOnboarding`, while the tested code compares with `timeoutOnboarding`.
 */
const camera = (simStatus: string, lifecycleState: string, carrier = 'Att') =>
  CameraModel.parse({
    deviceId: 1,
    physicalDeviceIdentifier: '301_86',
    deviceModel: '301',
    simStatus,
    lifecycleState,
    carrier,
  })

/**
 * An attempt that has sent nothing yet. `battery` is `missing` here, which matters for feeders
 * alone: model 301 below never gets `chooseBattery`.
 */
const fresh = { hasActivated: false, hasStarted: false, battery: 'missing', mayStart: true } as const
const activated = { ...fresh, hasActivated: true }
/**
 * Builds on `activated`, since a device is started after its SIM card. This flag alone turns the
 * same `TimeoutOnboarding` from a reason to start again into a failure.
 */
const started = { ...activated, hasStarted: true }

test.each([
  ['a device without an owner', undefined, fresh, 'activateCarrier'],
  ['a device that isn’t in the list yet', undefined, activated, 'awaitCarrier'],
  ['a SIM card that is being activated', camera('Activation', 'Idle'), fresh, 'awaitCarrier'],
  ['a deactivated SIM card', camera('Deactivated', 'Idle'), fresh, 'activateCarrier'],
  ['a SIM card whose activation failed', camera('ActivationFailed', 'Idle'), activated, 'simActivationFailed'],
  ['a SIM card that was activated before a restart of the app', camera('Activated', 'Idle'), fresh, 'startOnboarding'],
  ['a device that the server is waiting for', camera('Activated', 'Onboarding'), fresh, 'awaitDevice'],
  ['a new attempt after a timeout', camera('Activated', 'TimeoutOnboarding'), fresh, 'startOnboarding'],
  ['a timeout in this attempt', camera('Activated', 'TimeoutOnboarding'), started, 'deviceActivationTimedOut'],
  ['a device that works', camera('Activated', 'Active'), fresh, 'active'],
  ['somebody else’s device', { ...camera('Activated', 'Active'), isForeign: true }, fresh, 'cameraAddedToAnotherUser'],
] as const)('finds the next step for %s', (_, device, done, step) => {
  expect(getNextDeviceActivationStep({ activation: { model: 301 }, device, ...done })).toBe(step)
})

test('activates a newly chosen carrier once, even if the device works already', () => {
  const activation = { model: 308, carrier: 'verizon' } as const
  const device = camera('Activated', 'Active', 'Att')
  expect(getNextDeviceActivationStep({ activation, device, ...fresh })).toBe('activateCarrier')
  // The carriers still differ, Att and verizon, but hasActivated is now true. Without that flag
  // the SIM card would be activated over and over until the server reported the new carrier.
  expect(getNextDeviceActivationStep({ activation, device, ...activated })).toBe('active')
})

test('waits for an activation that was started elsewhere, which may be for the other SIM card', () => {
  const activation = { model: 308, carrier: 'verizon' } as const
  expect(getNextDeviceActivationStep({ activation, device: camera('Activation', 'Active', 'Att'), ...fresh })).toBe(
    'awaitCarrier',
  )
  expect(isWrongCarrierChosen(activation, camera('Activation', 'Active', 'Att'))).toBe(true)
  // With no carrier chosen there is nothing to compare, so the answer is false whatever the device
  // uses.
  expect(isWrongCarrierChosen({}, camera('Activation', 'Active', 'Att'))).toBe(false)
})

test('starts a feeder only when its battery type is known', () => {
  const device = camera('Activated', 'Idle')
  expect(getNextDeviceActivationStep({ activation: { model: 527 }, device, ...fresh })).toBe('chooseBattery')
  expect(getNextDeviceActivationStep({ activation: { model: 527 }, device, ...fresh, battery: 'known' })).toBe(
    'startOnboarding',
  )
})

test('recognizes error codes regardless of case', () => {
  expect(getActivationProblemByCode('DeviceExistsInBrackenLy')).toBe('cameraOnboardedInBrackenly')
  // The whole code has to match. This one merely begins with the known `DeviceAlreadyExists`, so
  // it falls back to `innerError`.
  expect(getActivationProblemByCode('DeviceAlreadyExistsHere')).toBe('innerError')
})
