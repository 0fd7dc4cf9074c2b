import * as z from 'zod/mini'
import { getHopperSize, setHopperSize } from '../../cloud/api_calls/device_settings'
import { getCameraById, getCameras, syncDevice } from '../../cloud/api_calls/devices'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraModel } from '../../models/camera/camera_model'
import type { DeviceSyncModel } from '../../models/camera/device_sync_model'
import { getCameraFieldsFromRegisteredDevice } from '../../models/camera/from_camera_model'
import { isSameAs, type LocationCoordinates } from '../../models/location_coordinates'
import { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

/**
 * A change of the data that the server stores about a device, such as its name. Unlike settings, this data isn't sent
 * to the device.
 */
export interface ChangedDeviceDetails {
  readonly name?: string | undefined
  readonly timezone?: string | undefined
  readonly coordinates?: LocationCoordinates | undefined
  /** Whole degrees clockwise from north. */
  readonly angle?: number | undefined
  /** Capacity of a feeder's hopper, in pounds. */
  readonly hopperSize?: number | undefined
}

export const changedDeviceDetailsSchema = z.partial(
  z.object({
    name: z.string(),
    timezone: z.string(),
    coordinates: z.object({ lon: z.number(), lat: z.number() }),
    angle: z.number(),
    hopperSize: z.number(),
  }),
)

/** A change that is sent some time after the user has made it. */
interface LateRecordChange {
  readonly ids: readonly string[]
  readonly change: ChangedDeviceDetails
  readonly madeAtMs: number
  /**
   * The values that the user may have seen before the change, by device ID. If the server now has other values,
   * somebody else has changed them, and the change isn't applied.
   */
  readonly seen: Readonly<Record<string, readonly ChangedDeviceDetails[]>>
}

/** Changes details of devices, such as their names, first on the server and then in the app. */
export class DeviceDetailsChangeUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new DeviceDetailsChangeUseCase(get(CloudProvider), get(LocalCamerasUseCase), get(AnalyticsUseCase)),
  )

  readonly #hopperSizes = new Map<string, number | undefined>()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly devices: Pick<LocalCamerasUseCase, 'cameras'>,
    private readonly analytics?: Pick<AnalyticsUseCase, 'track'>,
  ) {}

  /** Changes data of one device, such as its name or location. Rejects if the server refuses the change. */
  async save(id: string, change: ChangedDeviceDetails): Promise<void> {
    const refused = await this.saveAll([id], change)
    if (refused.length > 0) throw new AppFailure('refused', 'The server refused to change a device record')
  }

  /** Makes the same change to several devices. Resolves to the IDs of the devices whose change was refused. */
  async saveAll(
    ids: readonly string[],
    change: ChangedDeviceDetails,
    madeAtMs = Date.now(),
  ): Promise<readonly string[]> {
    const actions = ids.flatMap(id => actionsOf(id, change, madeAtMs))
    const refusals = actions.length > 0 ? await this.cloud.send(syncDevice(actions)) : []
    if (refusals.length > 0)
      AppLogger.e(`The server refused ${refusals.length} of ${actions.length} changes of device records`)
    // If only one device was changed, any refusal is about this device, even if the response doesn't contain the
    // device's ID.
    const refused = refusals.flatMap(refusal => refusal.physicalDeviceIdentifier ?? (ids.length === 1 ? ids : []))
    if (refused.length > 0) {
      // The device may be gone, or the user may have lost the right to change it. So update the app's list.
      void this.#reload(refused).catch(error => AppLogger.d(`Failed to reload devices after a refusal: ${error}`))
    }
    const accepted = ids.filter(id => !refused.includes(id))
    this.devices.cameras.changeAll(accepted, () => fieldsOf(change))
    for (const id of accepted) {
      if (change.hopperSize !== undefined) await this.#saveHopperSize(id, change.hopperSize)
      const device = this.devices.cameras.find(id)
      if (device && actions.length > 0) this.analytics?.track('camera_updated', propertiesOf(device))
    }
    return refused
  }

  /**
   * Like `saveAll`, but doesn't overwrite values that somebody else has changed in the meantime. Devices with such
   * values count as refused, and the app shows their current values. Ignores devices that don't exist any more.
   */
  async saveUnlessChanged({ ids, change, madeAtMs, seen }: LateRecordChange): Promise<readonly string[]> {
    const devicesById = await this.#reload(ids)
    const untouched: string[] = []
    for (const id of ids) {
      const device = devicesById.get(id)
      if (!device) continue
      const hopperSize =
        change.hopperSize === undefined ? undefined : await this.cloud.send(getHopperSize(device.deviceId))
      const current = { ...recordOf(getCameraFieldsFromRegisteredDevice(device)), hopperSize }
      const expected = [change, ...(seen[id] ?? [])]
      if (recordFields.every(member => change[member] === undefined || expected.some(isSameIn(member, current)))) {
        untouched.push(id)
      }
    }
    const refused = untouched.length > 0 ? await this.saveAll(untouched, change, madeAtMs) : []
    return [...refused, ...ids.filter(id => devicesById.has(id) && !untouched.includes(id))]
  }

  /** Returns a device's name, location and other details as the app currently shows them. */
  getShown(id: string): ChangedDeviceDetails {
    const device = this.devices.cameras.find(id)
    return { ...(device && recordOf(device)), hopperSize: this.#hopperSizes.get(id) }
  }

  /**
   * Makes the app show these changes, which the server doesn't have yet, instead of the values in its responses. Each
   * call replaces the changes of the previous call.
   */
  setOverrides(changes: ReadonlyMap<string, ChangedDeviceDetails>): void {
    this.devices.cameras.setOverrides(new Map([...changes].map(([id, change]) => [id, fieldsOf(change)])))
  }

  /** Loads the capacity of a feeder's hopper, in pounds. Undefined until somebody has entered it. */
  async loadHopperSize({ id, cloudId }: AppCameraModel, signal?: AbortSignal): Promise<number | undefined> {
    const pounds = await this.cloud.send(getHopperSize(cloudId), { signal })
    this.#hopperSizes.set(id, pounds)
    return pounds
  }

  /** Loads the current data of devices into the app's list, and removes devices that the user doesn't have any more. */
  async #reload(ids: readonly string[]): Promise<ReadonlyMap<string, CameraModel>> {
    const response = this.devices.cameras.startRequest()
    const devicesById = new Map((await this.#load(ids)).map(each => [each.physicalDeviceIdentifier, each]))
    response.mergeFields(
      new Map([...devicesById].map(([id, device]) => [id, getCameraFieldsFromRegisteredDevice(device)])),
    )
    for (const id of ids) if (!devicesById.has(id)) response.put(id, undefined)
    return devicesById
  }

  /**
   * Loads the devices that the user still has. For several devices, loads the whole list: if one of them is gone, the
   * server may refuse a request for them without saying which one.
   */
  async #load(ids: readonly string[]): Promise<readonly CameraModel[]> {
    const [id = '', ...others] = ids
    if (others.length > 0)
      return (await this.cloud.send(getCameras())).filter(device => ids.includes(device.physicalDeviceIdentifier))
    const device = await this.cloud.send(getCameraById(id))
    return device ? [device] : []
  }

  async #saveHopperSize(id: string, pounds: number): Promise<void> {
    const feeder = this.devices.cameras.find(id)
    if (!feeder) throw new AppFailure('refused', 'The feeder doesn’t exist any more')
    await this.cloud.send(setHopperSize(feeder.cloudId, pounds))
    this.#hopperSizes.set(id, pounds)
  }
}

/** The device's properties in analytics events. Unknown properties are empty strings. */
const propertiesOf = ({ id, manufacturer = '', modelName = '' }: AppCameraModel) => ({
  camera_brand: manufacturer,
  camera_model: modelName,
  camera_sw_version: '',
  camera_imei: id,
  camera_serial_number: '',
})

const recordFields = ['name', 'timezone', 'coordinates', 'angle', 'hopperSize'] as const

function actionsOf(id: string, { name, timezone, coordinates, angle }: ChangedDeviceDetails, madeAtMs: number) {
  const action = { physicalDeviceIdentifier: id, actionHappenedMs: madeAtMs }
  const actions: DeviceSyncModel[] = []
  if (name !== undefined) actions.push({ ...action, actionType: 'renamed', syncContent: { name } })
  if (timezone !== undefined) actions.push({ ...action, actionType: 'timezoneUpdated', syncContent: { timezone } })
  if (coordinates) {
    const syncContent = { longitude: coordinates.lon, latitude: coordinates.lat }
    actions.push({ ...action, actionType: 'moved', syncContent })
  }
  if (angle !== undefined) actions.push({ ...action, actionType: 'rotated', syncContent: { angle } })
  return actions
}

const fieldsOf = ({ name, timezone, coordinates, angle }: ChangedDeviceDetails): Partial<AppCameraModel> => ({
  ...(name !== undefined && { name }),
  ...(timezone !== undefined && { timezone }),
  ...(coordinates && { lat: coordinates.lat, lon: coordinates.lon }),
  ...(angle !== undefined && { rotateAngle: angle }),
})

type RecordSource = Pick<AppCameraModel, 'name' | 'timezone' | 'lat' | 'lon' | 'rotateAngle'>

const recordOf = ({ name, timezone, lat, lon, rotateAngle }: RecordSource): ChangedDeviceDetails => ({
  name,
  timezone,
  coordinates: lat === undefined || lon === undefined ? undefined : { lat, lon },
  angle: rotateAngle,
})

const isSameIn =
  (member: (typeof recordFields)[number], current: ChangedDeviceDetails) => (other: ChangedDeviceDetails) => {
    if (member !== 'coordinates') return current[member] === other[member]
    const [here, there] = [current.coordinates, other.coordinates]
    // Compare rounded coordinates, since the server may store fewer decimals than the map returns.
    return here && there ? isSameAs(here, there) : here === there
  }
