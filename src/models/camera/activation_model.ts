import { isAtWork } from './activation_state'
import type { AppCameraModel } from './app_camera_model'
import type { Model } from './camera_type'
import { isPlanToMove } from './device_replacement'
import type { Carrier, SimCard } from './sim_card'

/** Why a device is activated: it is new, its SIM is changed, or its card offers to go on with what was begun. */
export type ActivationMode =
  | 'onboard'
  | 'simChange'
  | 'onboardResumeActivation'
  | 'onboardResumeAddToQuarrowCam'
  | 'onboardResumeContinueActivation'

/** `dual`: its user chooses between two SIM cards. `aio`: they are built in. */
type ActivationType = 'single' | 'dual' | 'aio'

/** The device whose place a new one takes. */
export interface ReplacedDevice {
  readonly physicalDeviceIdentifier: string
  readonly model: Model
  readonly name: string
}

/** One device on its way from its code to its work. */
export interface ActivationModel {
  readonly physicalDeviceIdentifier: string
  readonly imei: string
  readonly model: Model
  /** What the cloud calls the kind of device. */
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
  /** The number was typed, not scanned. */
  readonly isManualEntry: boolean
  readonly replaced?: ReplacedDevice | undefined
}

/** Once the plan has moved, the new device stands for itself. */
function replacedBy({ activeDeviceReplacement: known }: AppCameraModel): ReplacedDevice | undefined {
  if (!known || !isPlanToMove(known)) return undefined
  return { physicalDeviceIdentifier: known.oldDevicePhysicalId, model: 'other', name: '' }
}

/** For a device that is on the user's list already. Its carrier counts as chosen only when the user has chosen it. */
export const activationOf = (camera: AppCameraModel, activationMode: ActivationMode): ActivationModel => ({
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

/** Of its two SIM cards the other may have more luck. */
export const hasSimTrouble = ({ isDualSim, simState }: Pick<AppCameraModel, 'isDualSim' | 'simState'>): boolean =>
  isDualSim && (simState === 'activationFailed' || simState === 'deactivated')

export type ResumeMode = Exclude<ActivationMode, 'onboard' | 'simChange'>

/** How a device that isn't at work goes on. Undefined when it is, isn't the user's own, or is being switched off. */
export function resumeModeOf(camera: AppCameraModel): ResumeMode | undefined {
  const { simState, activationState, isForeign } = camera
  if (isForeign || simState === 'deactivation' || isAtWork(camera)) return undefined
  if (activationState === 'timeoutOnboarding') return 'onboardResumeAddToQuarrowCam'
  if (simState === 'activationFailed' || simState === 'deactivated') return 'onboardResumeActivation'
  const isIdle = simState === 'activated' && activationState !== 'onboarding'
  return isIdle ? 'onboardResumeAddToQuarrowCam' : 'onboardResumeContinueActivation'
}
