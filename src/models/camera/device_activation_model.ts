import type { AppCameraModel } from './app_camera_model'
import { isPlanTransferPending } from './device_replacement'
import type { Model } from './product_model_and_device_type'
import type { Carrier, SimCard } from './sim_card'

/**
 * Why a device is activated: it's new, its SIM card is changed, or the user resumes an unfinished setup from the list
 * of devices.
 */
export type ActivationMode =
  | 'onboard'
  | 'simChange'
  | 'onboardResumeActivation'
  | 'onboardResumeAddToQuarrowCam'
  | 'onboardResumeContinueActivation'

/** `dual`: the user chooses one of two SIM cards. `aio`: the SIM cards are built in. */
type ActivationType = 'single' | 'dual' | 'aio'

export interface ReplacedDevice {
  readonly physicalDeviceIdentifier: string
  readonly model: Model
  readonly name: string
}

/** A device that is being set up. */
export interface ActivationModel {
  readonly physicalDeviceIdentifier: string
  readonly imei: string
  readonly model: Model
  /** The server's name for the type of device. */
  readonly category: string
  readonly ownerEmail: string
  readonly deviceName: string
  readonly activationType: ActivationType
  readonly activationMode: ActivationMode
  readonly carrier?: Carrier | undefined
  readonly simCards?: readonly SimCard[] | undefined
  readonly timezone?: string | undefined
  readonly latitude?: number | undefined
  readonly longitude?: number | undefined
  /** Whether the user typed the IMEI instead of scanning it. */
  readonly isManualEntry: boolean
  readonly replaced?: ReplacedDevice | undefined
}

/**
 * Returns the old device that this one replaces. Undefined if there is none, or if the old device's plan no longer
 * has to be moved.
 */
function replacedBy({ activeDeviceReplacement: known }: AppCameraModel): ReplacedDevice | undefined {
  if (!known || !isPlanTransferPending(known)) return undefined
  return { physicalDeviceIdentifier: known.oldDevicePhysicalId, model: 'other', name: '' }
}

/** Creates the activation of a device that is already in the user's list. */
export const createActivationModelFromDevice = (
  camera: AppCameraModel,
  activationMode: ActivationMode,
): ActivationModel => ({
  physicalDeviceIdentifier: camera.id,
  imei: camera.imei,
  model: camera.model,
  category: camera.modelName ?? '',
  ownerEmail: camera.email,
  deviceName: camera.name,
  activationType: camera.isDualSim ? 'dual' : camera.isAio ? 'aio' : 'single',
  activationMode,
  simCards: camera.simCards,
  timezone: camera.timezone,
  latitude: camera.lat,
  longitude: camera.lon,
  isManualEntry: false,
  replaced: replacedBy(camera),
})

/** Whether the device's SIM card has failed and the user can switch to the device's other SIM card. */
export const canReplaceFailedSimCard = ({
  isDualSim,
  simState,
}: Pick<AppCameraModel, 'isDualSim' | 'simState'>): boolean =>
  isDualSim && (simState === 'activationFailed' || simState === 'deactivated')

export type WayToResumeSetup = Exclude<ActivationMode, 'onboard' | 'simChange'>

/**
 * How to resume the setup of a device. Undefined if it's complete, the SIM is being deactivated, or the device is
 * shared. If the state of the SIM is unknown, the setup can be resumed, but the list of cameras doesn't offer it.
 */
export function getWayToResumeSetup(camera: AppCameraModel): WayToResumeSetup | undefined {
  const { simState, activationState, isForeign } = camera
  const isComplete = activationState === 'active' && simState === 'activated'
  if (isForeign || simState === 'deactivation' || isComplete) return undefined
  if (activationState === 'timeoutOnboarding') return 'onboardResumeAddToQuarrowCam'
  if (simState === 'activationFailed' || simState === 'deactivated') return 'onboardResumeActivation'
  const isIdle = simState === 'activated' && activationState !== 'onboarding'
  return isIdle ? 'onboardResumeAddToQuarrowCam' : 'onboardResumeContinueActivation'
}
