import { expect, test, vi } from 'vitest'
import type { ActivationModel } from '../../models/camera/device_activation_model'
import { sampleDeviceActivation as device } from '../../testing/sample_device_activation'
import type { ActivationEvent } from './activation/activation_use_case'
import { DeviceOnboardingAnalyticsUseCase } from './onboarding_analytics'
import {
  type ActivationFailureEventNameSuffix,
  type DeviceActivationFailureReason,
  type EventNamesBySetupMethod,
  getActivationFailureEventNames,
  getImeiHelpEventNames,
  type OnboardingAnalyticsEvent,
} from './onboarding_events'

const scanned = device
const typed = { ...device, isManualEntry: true }
const continued: ActivationModel = { ...device, activationMode: 'onboardResumeContinueActivation' }
const resumed: ActivationModel = { ...device, activationMode: 'onboardResumeActivation' }

function namesOf(
  event: OnboardingAnalyticsEvent | EventNamesBySetupMethod,
  of: ActivationModel,
  isNewFlow = false,
): readonly string[] {
  const names: string[] = []
  const flags = { isOn: () => isNewFlow }
  const analytics = new DeviceOnboardingAnalyticsUseCase({ track: name => void names.push(name) }, flags)
  analytics.begin(of)
  analytics.track(event)
  return names
}

test.each<[OnboardingAnalyticsEvent, ActivationModel, string | undefined]>([
  ['prepared', scanned, 'Scan QR Device Onboarding - Device Activation_next'],
  ['prepared', typed, 'Manual Device Onboarding - Device Activation_next'],
  ['prepared', continued, 'Continue Activation_Next'],
  ['batteryChosen', resumed, 'Resume Activation_Battery Type_Next'],
  ['carrierChosen', typed, 'Choose Carrier'],
  ['layersLeft', resumed, 'Resume Activation_Edit Device Location_Map Layer Change_Cancel'],
  // The old onboarding flow doesn't track the following events.
  ['carrierChosen', resumed, undefined],
  ['formatClosed', resumed, undefined],
  ['home', scanned, undefined],
])('the old flow has its own name for %s of %o', (event, of, name) => {
  expect(namesOf(event, of)).toEqual(name === undefined ? [] : [name])
})

test('the new flow has one name for all kinds of setup, and uses the old names if it has none', () => {
  for (const of of [scanned, typed, continued])
    expect(namesOf('prepared', of, true)).toEqual(['Device Activation_Next'])
  expect(namesOf('registeredNext', typed, true)).toEqual(['Manual Device Onboarding - Device Registered_next'])
})

test('event names for problems contain the problem on new pages, and the button on old ones', () => {
  const retry = (isNewPage: boolean) =>
    getActivationFailureEventNames('deviceActivationTimedOut', '_Try Again', isNewPage)
  expect(namesOf(retry(true), resumed, true)).toEqual(['Device Activation_Failed_Try Again'])
  expect(namesOf(retry(false), resumed)).toEqual(['Resume Activation_Device Registration Failed_Try Again'])
  expect(namesOf(retry(false), scanned)).toEqual([])
  const call = getImeiHelpEventNames('_Call')
  expect(namesOf(call, typed)).toEqual(['Manual Device Onboarding_Next_ IMEI Validation Fail_Contact Support_Call'])
})

test('a SIM card that works again has an additional event in the old flow', () => {
  const eventsOf = (isReactivation: boolean, isNewFlow: boolean) => {
    const track = vi.fn()
    const flags = { isOn: () => isNewFlow }
    const analytics = new DeviceOnboardingAnalyticsUseCase({ track }, flags)
    analytics.begin(continued)
    analytics.trackActivated(isReactivation)
    return track.mock.calls.map(([name]) => name)
  }
  expect(eventsOf(true, false)).toEqual(['Continue Activation_Device Registered', 'Reactivate_Success'])
  expect(eventsOf(false, false)).toEqual(['Continue Activation_Device Registered'])
  expect(eventsOf(true, true)).toEqual(['Device Activation_Successful'])
})

const shape = { 'IMEI Number': device.imei, 'Device Type': 'Non 360 degree' }
const kind = { 'IMEI Number': device.imei, 'Device Type': 'non-360 camera' }
const newDeviceFlow = { 'Flow Type': 'Scan QR', 'Onboarding Type': 'New Device' }
const replacementFlow = { 'Flow Type': 'Scan QR', 'Onboarding Type': 'Replace Device' }
const replacing: ActivationModel = {
  ...device,
  replaced: { physicalDeviceIdentifier: 'old', model: 608, name: 'Old' },
}
type TrackCall = (analytics: DeviceOnboardingAnalyticsUseCase) => void
const problem =
  (of: DeviceActivationFailureReason, step: ActivationFailureEventNameSuffix, isNewPage = true): TrackCall =>
  analytics =>
    analytics.trackProblem(of, step, isNewPage)
const hidden =
  (event: ActivationEvent, isReactivation = false): TrackCall =>
  analytics =>
    analytics.trackHidden(event, isReactivation)

test.each<[ActivationModel, boolean, TrackCall, string, object]>([
  [replacing, true, problem('innerError', '_Try Again'), 'Carrier Activation_Failed_Try Again', replacementFlow],
  [
    replacing,
    true,
    problem('innerError', '_Cancel'),
    'Carrier Activation_Failed_Cancel',
    { ...shape, ...newDeviceFlow },
  ],
  [
    replacing,
    true,
    problem('cameraAddedToAnotherUser', '_Contact Support_Call'),
    'Device Linked with Another Account_Contact Support_Call',
    { ...shape, 'Flow Type': 'Scan QR' },
  ],
  [replacing, true, hidden('cameraActivation'), 'Carrier Activation Successful_Hide', { ...shape, ...newDeviceFlow }],
  [continued, false, hidden('currentStateCheck', true), 'Reactivate_Hide', { Source: 'Device Card' }],
  [
    typed,
    false,
    problem('cameraAddedToAnotherUser', '_Contact Support_Cancel', false),
    'Scan QR Device Onboarding_Carrier Activation _Device Linked to Another Account Error_Customer Support_Cancel',
    shape,
  ],
  [
    scanned,
    false,
    analytics => analytics.trackCarrierResult(false),
    'Scan QR Device Onboarding - Carrier Activation',
    { 'IMEI Number entered by the user': device.imei, Action: 'Failed' },
  ],
])('%#: tracks steps of an activation with their properties', (of, isNewFlow, trackStep, name, properties) => {
  const track = vi.fn()
  const analytics = new DeviceOnboardingAnalyticsUseCase({ track }, { isOn: () => isNewFlow })
  analytics.begin(of)
  trackStep(analytics)
  const isPlain = 'Source' in properties
  expect(track.mock.calls).toEqual([[name, isPlain ? properties : { ...kind, ...properties }]])
})
