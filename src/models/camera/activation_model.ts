import type { AppCameraModel } from './app_camera_model'
import type { Model } from './camera_type'
import type { Carrier, SimCard } from './sim_card'

/** Why a device is activated: it is new, its SIM is changed, or its card offers to go on with what was begun. */
export type ActivationMode =
  | 'onboard'
  | 'simChange'
  | 'onboardResumeActivation'
  | 'onboardResumeAddToQuarrowCam'
  | 'onboardResumeContinueActivation'

/** `dual`: its user chooses between two SIM cards. `aio`: they are built in. */
export type ActivationType = 'single' | 'dual' | 'aio'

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
  replaced: camera.activeDeviceReplacement && {
    physicalDeviceIdentifier: camera.activeDeviceReplacement.oldDevicePhysicalId,
    model: 'other',
    name: '',
  },
})
