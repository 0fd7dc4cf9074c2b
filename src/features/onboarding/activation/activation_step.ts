import type { ActivationModel } from '../../../models/camera/activation_model'
import type { CameraModel } from '../../../models/camera/camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { effectiveSimState } from '../../../models/camera/from_camera_model'

/** What keeps a device from working until somebody does something. */
export type ActivationProblem =
  | 'cameraAddedToAnotherUser'
  | 'cameraOnboardedInBrackenly'
  | 'cameraNotFound'
  | 'cameraNotFoundOnCarrier'
  | 'carrierStateChanging'
  | 'simActivationFailed'
  | 'deviceActivationTimedOut'
  | 'innerError'

/** The one thing that a device needs next. */
export type ActivationStep =
  | 'activateCarrier'
  | 'awaitCarrier'
  | 'chooseBattery'
  | 'prepareDevice'
  | 'startOnboarding'
  | 'awaitDevice'
  | 'active'
  | ActivationProblem

interface Situation {
  readonly wanted: Pick<ActivationModel, 'carrier' | 'model'>
  /** As the cloud has it now; undefined while it isn't this user's. */
  readonly device: CameraModel | undefined
  /** What was asked for in this attempt, and taken. */
  readonly hasActivated: boolean
  readonly hasStarted: boolean
  /** `untold`: its user has said which, and the cloud has yet to hear it. */
  readonly battery: 'missing' | 'untold' | 'known'
  /** False as long as its start would delete something that its user hasn't given up. */
  readonly mayStart: boolean
}

export const isOtherCarrier = (
  { carrier }: Pick<ActivationModel, 'carrier'>,
  device: Pick<CameraModel, 'carrier'> | undefined,
): boolean => carrier !== undefined && device !== undefined && device.carrier !== carrier

/** Follows from how things stand, not from what was done: so a closed app, a lost answer or a second phone do no harm. */
export function nextStep({ wanted, device, hasActivated, hasStarted, battery, mayStart }: Situation): ActivationStep {
  if (!device) return hasActivated ? 'awaitCarrier' : 'activateCarrier'
  const sim = effectiveSimState(device)
  if (sim === 'activation') return 'awaitCarrier'
  if (!hasActivated && (isOtherCarrier(wanted, device) || sim !== 'activated')) return 'activateCarrier'
  if (sim !== 'activated') return sim === 'unknown' ? 'innerError' : 'simActivationFailed'

  const state = device.lifecycleState
  if (state === 'active') return 'active'
  const batteryNow = deviceTypeOf(wanted.model) === 'feeder' ? battery : 'known'
  if (!hasStarted && batteryNow === 'missing') return 'chooseBattery'
  if (state === 'onboarding' && (hasStarted || batteryNow === 'known')) return 'awaitDevice'
  if (!hasStarted) return mayStart ? 'startOnboarding' : 'prepareDevice'
  return state === 'timeoutOnboarding' ? 'deviceActivationTimedOut' : 'innerError'
}

const refusals: Readonly<Record<string, ActivationProblem | 'cameraAddedToUser'>> = {
  DeviceAlreadyExists: 'cameraAddedToAnotherUser',
  DeviceAlreadyAdded: 'cameraAddedToUser',
  DeviceNotAvailable: 'cameraNotFound',
  DeviceNotFoundOnCarrier: 'cameraNotFoundOnCarrier',
  SimStateChangeInProgress: 'carrierStateChanging',
  DeviceExistsInBrackenly: 'cameraOnboardedInBrackenly',
}

/** The cloud writes one of its words in two ways. */
export const problemOf = (code: string | undefined): ActivationProblem | 'cameraAddedToUser' =>
  Object.entries(refusals).find(([known]) => known.toLowerCase() === code?.toLowerCase())?.[1] ?? 'innerError'
