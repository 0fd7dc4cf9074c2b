import type { CameraModel } from '../../../models/camera/camera_model'
import type { ActivationModel } from '../../../models/camera/device_activation_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { effectiveSimState } from '../../../models/camera/from_camera_model'

/** A problem that stops the activation until somebody solves it. */
export type DeviceActivationProblem =
  | 'cameraAddedToAnotherUser'
  | 'cameraOnboardedInBrackenly'
  | 'cameraNotFound'
  | 'cameraNotFoundOnCarrier'
  | 'carrierStateChanging'
  | 'simActivationFailed'
  | 'deviceActivationTimedOut'
  | 'innerError'

/** The next step of an activation, or the problem that stops it. */
export type DeviceActivationStep =
  | 'activateCarrier'
  | 'awaitCarrier'
  | 'chooseBattery'
  | 'prepareDevice'
  | 'startOnboarding'
  | 'awaitDevice'
  | 'active'
  | DeviceActivationProblem

interface Situation {
  readonly activation: Pick<ActivationModel, 'carrier' | 'model'>
  /** The server's current data about the device. Undefined while it's new, or if the server hides others' devices. */
  readonly device: CameraModel | undefined
  /** Whether the server has accepted the request to activate the SIM card in this attempt. */
  readonly hasActivated: boolean
  /** Whether the server has accepted the request to start the device in this attempt. */
  readonly hasStarted: boolean
  /** `untold`: the user has chosen the battery type, but it hasn't been sent yet. */
  readonly battery: 'missing' | 'untold' | 'known'
  /** False if starting the device would erase its storage and the user hasn't agreed to that yet. */
  readonly mayStart: boolean
}

export const isWrongCarrierChosen = (
  { carrier }: Pick<ActivationModel, 'carrier'>,
  device: Pick<CameraModel, 'carrier'> | undefined,
): boolean => carrier !== undefined && device !== undefined && device.carrier !== carrier

/**
 * Returns the next step of an activation. Derives it from the device's current state on the server, not from the
 * previous step. So the activation can continue after the app was closed, a response was lost, or another phone has
 * completed a step.
 */
export function getNextDeviceActivationStep({
  activation,
  device,
  hasActivated,
  hasStarted,
  battery,
  mayStart,
}: Situation): DeviceActivationStep {
  if (!device) return hasActivated ? 'awaitCarrier' : 'activateCarrier'
  if (device.isForeign) return 'cameraAddedToAnotherUser'
  const sim = effectiveSimState(device)
  if (sim === 'activation') return 'awaitCarrier'
  if (!hasActivated && (isWrongCarrierChosen(activation, device) || sim !== 'activated')) return 'activateCarrier'
  if (sim !== 'activated') return sim === 'unknown' ? 'innerError' : 'simActivationFailed'

  const state = device.lifecycleState
  if (state === 'active') return 'active'
  const effectiveBattery = deviceTypeOf(activation.model) === 'feeder' ? battery : 'known'
  if (!hasStarted && effectiveBattery === 'missing') return 'chooseBattery'
  if (state === 'onboarding' && (hasStarted || effectiveBattery === 'known')) return 'awaitDevice'
  if (!hasStarted) return mayStart ? 'startOnboarding' : 'prepareDevice'
  return state === 'timeoutOnboarding' ? 'deviceActivationTimedOut' : 'innerError'
}

const problemsByCode: Readonly<Record<string, DeviceActivationProblem | 'cameraAddedToUser'>> = {
  DeviceAlreadyExists: 'cameraAddedToAnotherUser',
  DeviceAlreadyAdded: 'cameraAddedToUser',
  DeviceNotAvailable: 'cameraNotFound',
  DeviceNotFoundOnCarrier: 'cameraNotFoundOnCarrier',
  SimStateChangeInProgress: 'carrierStateChanging',
  DeviceExistsInBrackenly: 'cameraOnboardedInBrackenly',
}

/**
 * Converts the server's error code to a problem. Ignores upper and lower case, because the server spells one of the
 * codes in two ways.
 */
export const getActivationProblemByCode = (code: string | undefined): DeviceActivationProblem | 'cameraAddedToUser' =>
  Object.entries(problemsByCode).find(([knownCode]) => knownCode.toLowerCase() === code?.toLowerCase())?.[1] ??
  'innerError'
