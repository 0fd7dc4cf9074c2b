import { expect, test } from 'vitest'
import { CameraModel } from '../../../models/camera/camera_model'
import { isOtherCarrier, nextStep, problemOf } from './activation_step'

const camera = (simStatus: string, lifecycleState: string, carrier = 'Att') =>
  CameraModel.parse({
    deviceId: 1,
    physicalDeviceIdentifier: '301_86',
    deviceModel: '301',
    simStatus,
    lifecycleState,
    carrier,
  })

const fresh = { hasActivated: false, hasStarted: false, battery: 'missing', mayStart: true } as const
const activated = { ...fresh, hasActivated: true }
const started = { ...activated, hasStarted: true }

test.each([
  ['a device that nobody has', undefined, fresh, 'activateCarrier'],
  ['one that the list doesn’t have yet', undefined, activated, 'awaitCarrier'],
  ['a SIM on its way', camera('Activation', 'Idle'), fresh, 'awaitCarrier'],
  ['a SIM that is off', camera('Deactivated', 'Idle'), fresh, 'activateCarrier'],
  ['a SIM that didn’t come on', camera('ActivationFailed', 'Idle'), activated, 'simActivationFailed'],
  ['the app closed after the SIM', camera('Activated', 'Idle'), fresh, 'startOnboarding'],
  ['a device that calls soon', camera('Activated', 'Onboarding'), fresh, 'awaitDevice'],
  ['one that called too late, taken up again', camera('Activated', 'TimeoutOnboarding'), fresh, 'startOnboarding'],
  ['one that calls too late', camera('Activated', 'TimeoutOnboarding'), started, 'deviceActivationTimedOut'],
  ['a device that works', camera('Activated', 'Active'), fresh, 'active'],
] as const)('%s', (_, device, done, step) => {
  expect(nextStep({ wanted: { model: 301 }, device, ...done })).toBe(step)
})

test('another carrier is asked once, whatever works already', () => {
  const wanted = { model: 308, carrier: 'verizon' } as const
  const device = camera('Activated', 'Active', 'Att')
  expect(nextStep({ wanted, device, ...fresh })).toBe('activateCarrier')
  expect(nextStep({ wanted, device, ...activated })).toBe('active')
})

test('a card that somebody else has begun to switch on may be the other one', () => {
  const wanted = { model: 308, carrier: 'verizon' } as const
  expect(nextStep({ wanted, device: camera('Activation', 'Active', 'Att'), ...fresh })).toBe('awaitCarrier')
  expect(isOtherCarrier(wanted, camera('Activation', 'Active', 'Att'))).toBe(true)
  expect(isOtherCarrier({}, camera('Activation', 'Active', 'Att'))).toBe(false)
})

test('a feeder doesn’t start before its battery is known', () => {
  const device = camera('Activated', 'Idle')
  expect(nextStep({ wanted: { model: 527 }, device, ...fresh })).toBe('chooseBattery')
  expect(nextStep({ wanted: { model: 527 }, device, ...fresh, battery: 'known' })).toBe('startOnboarding')
})

test('refusals are told apart, however the cloud writes them', () => {
  expect(problemOf('DeviceExistsInBrackenLy')).toBe('cameraOnboardedInBrackenly')
  expect(problemOf('DeviceAlreadyExistsHere')).toBe('innerError')
})
