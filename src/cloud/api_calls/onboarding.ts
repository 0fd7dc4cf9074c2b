import type { CameraModel } from '../../models/camera/camera_model'
import { effectiveSimState } from '../../models/camera/from_camera_model'
import { type ApiCallOutcomeCheck, buildApiPath, defineApiCall } from '../api_call'
import { getCameraById } from './devices'

/** Body of `activateDevice` and `startOnboarding`. Undefined values aren't sent. */
export interface OnboardModel {
  readonly originalDeviceIdentifier: string
  readonly physicalDeviceIdentifier: string
  readonly deviceName: string
  readonly model: string
  readonly ownerUserEmail: string
  readonly replacementPhysicalDeviceIdentifier?: string | undefined
  readonly timezone?: string | undefined
  readonly location: {
    readonly latitude: number
    readonly longitude: number
    readonly state: null
    readonly city: null
  }
  /** Initial settings, if the device has none yet. */
  readonly deviceSettings?:
    | {
        readonly settings: Readonly<Record<string, unknown>>
        readonly status: 'Pending'
        readonly timestamp: number
      }
    | undefined
  readonly carrier?: string | undefined
}

/**
 * Error codes that mean that the device's setup has already started, for example because a request was sent twice.
 */
const alreadyStarted = [
  'DeviceAlreadyAdded',
  'DeviceAlreadyExists',
  'DeviceIsAlreadyAwaited',
  'SimStateChangeInProgress',
] as const

const isTrueOf =
  (id: string, test: (device: CameraModel) => boolean): ApiCallOutcomeCheck =>
  async ask => {
    const device = await ask(getCameraById(id))
    return device !== undefined && test(device)
  }

/** Requests the activation of the SIM card by the carrier, which takes minutes. */
export const activateDevice = (category: string, device: OnboardModel) =>
  defineApiCall('POST', buildApiPath`/api/v1/${category}/onboard/activate`, {
    body: device,
    ifOutcomeUnknown: isTrueOf(
      device.physicalDeviceIdentifier,
      current =>
        ['activation', 'activated'].includes(effectiveSimState(current)) &&
        (device.carrier === undefined || device.carrier.toLowerCase() === current.carrier),
    ),
    alreadyAppliedCodes: alreadyStarted,
  })

/** Tells the server to expect the device, which registers itself when it is switched on. */
export const startOnboarding = (category: string, device: OnboardModel) =>
  defineApiCall('POST', buildApiPath`/api/v1/${category}/onboard/start`, {
    body: device,
    ifOutcomeUnknown: isTrueOf(device.physicalDeviceIdentifier, ({ lifecycleState }) =>
      ['onboarding', 'active'].includes(lifecycleState),
    ),
    alreadyAppliedCodes: alreadyStarted,
  })
