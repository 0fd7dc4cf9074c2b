import type { ActivationModel } from '../../../models/camera/activation_model'
import type { CameraModel } from '../../../models/camera/camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { effectiveSimState } from '../../../models/camera/from_camera_model'

/** A problem that stops the activation until somebody solves it. */
export type ActivationProblem =
  | 'cameraAddedToAnotherUser'
  | 'cameraOnboardedInBrackenly'
  | 'cameraNotFound'
  | 'cameraNotFoundOnCarrier'
  | 'carrierStateChanging'
  | 'simActivationFailed'
  | 'deviceActivationTimedOut'
  | 'innerError'

/** The next step of an activation, or the problem that stops it. */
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
  readonly activation: Pick<ActivationModel, 'carrier' | 'model'>
  /** The server's current record. Undefined while the device doesn't belong to this user. */
  readonly device: CameraModel | undefined
  /** Whether the server has accepted the request to activate the SIM card in this attempt. */
  readonly hasActivated: boolean
  /** Whether the server has accepted the request to start the device in this attempt. */
  readonly hasStarted: boolean
  /** `untold`: the user has chosen the battery type, but it hasn't been sent yet. */
  readonly battery: 'missing' | 'untold' | 'known'
  /** False while starting the device would erase its storage without the user's consent. */
  readonly mayStart: boolean
}

export const isOtherCarrier = (
  { carrier }: Pick<ActivationModel, 'carrier'>,
  device: Pick<CameraModel, 'carrier'> | undefined,
): boolean => carrier !== undefined && device !== undefined && device.carrier !== carrier

/**
 * Returns the next step of an activation. Only the current state of the device counts, so the activation can continue after
 * the app was closed, a response was lost or another phone has taken a step.
 */
export function nextActivationStep({
  activation,
  device,
  hasActivated,
  hasStarted,
  battery,
  mayStart,
}: Situation): ActivationStep {
  if (!device) return hasActivated ? 'awaitCarrier' : 'activateCarrier'
  const sim = effectiveSimState(device)
  if (sim === 'activation') return 'awaitCarrier'
  if (!hasActivated && (isOtherCarrier(activation, device) || sim !== 'activated')) return 'activateCarrier'
  if (sim !== 'activated') return sim === 'unknown' ? 'innerError' : 'simActivationFailed'

  const state = device.lifecycleState
  if (state === 'active') return 'active'
  const effectiveBattery = deviceTypeOf(activation.model) === 'feeder' ? battery : 'known'
  if (!hasStarted && effectiveBattery === 'missing') return 'chooseBattery'
  if (state === 'onboarding' && (hasStarted || effectiveBattery === 'known')) return 'awaitDevice'
  if (!hasStarted) return mayStart ? 'startOnboarding' : 'prepareDevice'
  return state === 'timeoutOnboarding' ? 'deviceActivationTimedOut' : 'innerError'
}

const problemsByCode: Readonly<Record<string, ActivationProblem | 'cameraAddedToUser'>> = {
  DeviceAlreadyExists: 'cameraAddedToAnotherUser',
  DeviceAlreadyAdded: 'cameraAddedToUser',
  DeviceNotAvailable: 'cameraNotFound',
  DeviceNotFoundOnCarrier: 'cameraNotFoundOnCarrier',
  SimStateChangeInProgress: 'carrierStateChanging',
  DeviceExistsInBrackenly: 'cameraOnboardedInBrackenly',
}

/** Returns the problem that an error code stands for. Ignores case, since the server spells one of its codes in two ways. */
export const activationProblemOf = (code: string | undefined): ActivationProblem | 'cameraAddedToUser' =>
  Object.entries(problemsByCode).find(([knownCode]) => knownCode.toLowerCase() === code?.toLowerCase())?.[1] ??
  'innerError'
