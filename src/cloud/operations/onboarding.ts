import { CameraModel } from '../../models/camera/camera_model'
import { DeviceReplacementRecord, type TransferFlags } from '../../models/camera/device_replacement'
import { effectiveSimState } from '../../models/camera/from_camera_model'
import { SimInformationModel } from '../../models/camera/sim_information'
import { answeredList } from '../../models/json'
import { type Inquiry, operation, path } from '../operation'
import { getCameraById } from './devices'

/** Body of the two requests that bring a device to work. Keys without a value aren't sent. */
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
  /** For a device that has none yet. */
  readonly deviceSettings?:
    | {
        readonly settings: Readonly<Record<string, unknown>>
        readonly status: 'Pending'
        readonly timestamp: number
      }
    | undefined
  readonly carrier?: string | undefined
}

/** What a device is, before it belongs to anybody. Refused when the number is no device's. */
export const getSimSupport = (imei: string) =>
  operation('GET', path`/api/v1/device-management/device/${imei}/type`, { answer: SimInformationModel })

/** The same with its SIM cards. */
export const getSimInformation = (imei: string) =>
  operation('GET', path`/api/v2/device-management/device/${imei}/type`, { answer: SimInformationModel })

/** Words of the cloud for what another request, or this one's twin, has begun. */
const begunAlready = [
  'DeviceAlreadyAdded',
  'DeviceAlreadyExists',
  'DeviceIsAlreadyAwaited',
  'SimStateChangeInProgress',
] as const

const isTrueOf =
  (id: string, test: (device: CameraModel) => boolean): Inquiry =>
  async ask => {
    const device = await ask(getCameraById(id))
    return device !== undefined && test(device)
  }

/** Has the carrier switch the SIM on, which takes minutes. */
export const activateDevice = (category: string, device: OnboardModel) =>
  operation('POST', path`/api/v1/${category}/onboard/activate`, {
    body: device,
    ifUnclear: isTrueOf(
      device.physicalDeviceIdentifier,
      known =>
        ['activation', 'activated'].includes(effectiveSimState(known)) &&
        (device.carrier === undefined || device.carrier.toLowerCase() === known.carrier),
    ),
    doneAlready: begunAlready,
  })

/** Has the cloud wait for the device, which registers when it is switched on. */
export const startOnboarding = (category: string, device: OnboardModel) =>
  operation('POST', path`/api/v1/${category}/onboard/start`, {
    body: device,
    ifUnclear: isTrueOf(device.physicalDeviceIdentifier, ({ lifecycleState }) =>
      ['onboarding', 'active'].includes(lifecycleState),
    ),
    doneAlready: begunAlready,
  })

/** Whose places a new device can take. */
export const getReplaceableDevices = () =>
  operation('GET', '/api/v1/device-management/devices/replaceable', { answer: answeredList(CameraModel, 'device') })

const replacements = '/api/v1/device-management/devices/replacement'

export const getDeviceReplacement = (id: number) =>
  operation('GET', `${replacements}${path`/${id}`}`, { answer: DeviceReplacementRecord })

/** By the physical identifiers of a replacement's two devices. */
export interface ReplacementPair {
  readonly newDevice: string
  readonly oldDevice: string
}

const pairQuery = ({ newDevice, oldDevice }: ReplacementPair) => ({
  oldPhysicalDeviceIdentifier: oldDevice,
  newPhysicalDeviceIdentifier: newDevice,
})

/** A flag that isn't given stays as it is. */
export const setReplacementTransferFlags = (pair: ReplacementPair, flags: TransferFlags) =>
  operation('PUT', `${replacements}/transfer-flags`, { query: pairQuery(pair), body: flags, ifUnclear: 'repeat' })
