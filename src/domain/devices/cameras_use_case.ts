import { BehaviorSubject } from 'rxjs'
import { getCameraById, getCameras, getOnboardDate } from '../../cloud/api_calls/devices'
import { getFeederStates } from '../../cloud/api_calls/feeders'
import { getLatest } from '../../cloud/api_calls/gallery'
import { getCamerasPlan } from '../../cloud/api_calls/plans'
import { CloudProvider } from '../../cloud/cloud_provider'
import { sendInBatches } from '../../cloud/send_in_batches'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { AppFailure } from '../../kernel/failure'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import type { ActivationState } from '../../models/camera/activation_state'
import { type AppCameraModel, hasReportedStatus } from '../../models/camera/app_camera_model'
import type { CameraModel } from '../../models/camera/camera_model'
import { hasPermission } from '../../models/camera/device_access_rights'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { statusOf } from '../../models/camera/device_status'
import {
  fromCameraModel,
  getCameraFieldsFromFeederState,
  getCameraFieldsFromPlan,
  getCameraFieldsFromRegisteredDevice,
  getCameraFieldsFromStatus,
  unknownPlan,
} from '../../models/camera/from_camera_model'
import { DeviceStatusesUseCase } from './device_statuses_use_case'
import { emptyLatestPhotoDetails, getLatestPhotoDetails } from './latest_photo'
import { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'
import { getUserDevicesAnalyticsProperties } from './user_device_properties'

type Fields = ReadonlyMap<string, Partial<AppCameraModel>>
type DetailsStatus = 'loading' | 'complete' | 'lost'

const unlistedStates: readonly ActivationState[] = ['unknown', 'detached', 'suspended']
const isListed = ({ lifecycleState }: CameraModel) => !unlistedStates.includes(lifecycleState)
const isFeeder = ({ deviceModel }: CameraModel) => deviceTypeOf(deviceModel) === 'feeder'
const idOf = (device: CameraModel) => device.physicalDeviceIdentifier

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  devices: get(LocalCamerasUseCase),
  statuses: get(DeviceStatusesUseCase),
  gatekeeper: get(Gatekeeper),
  analytics: get(AnalyticsUseCase),
})

/**
 * Loads the user's devices into the local list, then adds their statuses, plans and latest photos. If a request
 * fails, the previous values are kept.
 */
export class CamerasUseCase {
  static readonly provided = provideWhileSignedIn(get => new CamerasUseCase(dependenciesOf(get)))

  #detailsLoaded: Promise<void> = Promise.resolve()
  readonly #lastDetails = new BehaviorSubject<DetailsStatus>('complete')
  /** Whether the listed devices lack some details, because these were lost or haven't arrived yet. */
  #areDetailsMissing = false
  /** How many requests for details have failed because of the connection or an outage of the server. */
  #lostRequests = 0

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /** Resolves when the details of the last `load` have arrived or couldn't be loaded. */
  get detailsLoaded(): Promise<void> {
    return this.#detailsLoaded
  }

  /**
   * Whether all details of the devices have arrived, or some were lost because of the connection or an outage of the
   * server. `loading` from the beginning of each `load`, until its details have arrived or couldn't be loaded.
   */
  get lastDetails(): ObservableValue<DetailsStatus> {
    return this.#lastDetails
  }

  /**
   * Loads all devices. Resolves without waiting for their details, such as statuses and plans. If the devices can't be
   * loaded, rejects and leaves the list as it is.
   */
  async load(signal?: AbortSignal): Promise<void> {
    const lostBefore = this.#lostRequests
    const publishResult = () => signal?.aborted || this.#lastDetails.next(this.#areDetailsMissing ? 'lost' : 'complete')
    this.#lastDetails.next('loading')
    const latest = this.#getLatest(signal)
    const { devices, response } = await this.#loadList(signal).catch(error => {
      publishResult()
      throw error
    })
    this.#areDetailsMissing = true
    const join = (fields: Fields) => signal?.aborted || response.mergeFields(fields)
    const details = this.#detailsOf(devices, latest, signal).map(detail => detail.then(join))
    this.#detailsLoaded = Promise.all(details).then(() => {
      if (signal?.aborted) return
      this.#areDetailsMissing = this.#lostRequests > lostBefore
      publishResult()
      void this.services.analytics?.updateUserProperties(
        getUserDevicesAnalyticsProperties(this.services.devices.cameras.records.value),
      )
    })
  }

  /**
   * Loads the devices and the user's permissions for them, without statuses and other details. Resolves to `new` if a
   * device was added, or if the user may now control a device whose plan wasn't loaded before.
   */
  async loadRecords(signal?: AbortSignal): Promise<'new' | 'same'> {
    const { devices, previous } = await this.#loadList(signal)
    const isNew = devices.some(device => {
      const cached = previous?.find(({ id }) => id === idOf(device))
      return !cached || (hasPermission(device, 'requestOnDemand') && !hasPermission(cached, 'requestOnDemand'))
    })
    return isNew ? 'new' : 'same'
  }

  /** Loads one device with its details, or removes it from the list if the user doesn't have it any more. */
  async loadOne(id: string, signal?: AbortSignal): Promise<'found' | 'gone'> {
    const response = this.services.devices.cameras.startRequest()
    const latest = this.#getLatest(signal)
    const device = await this.services.cloud.send(getCameraById(id), { signal })
    if (!device || !isListed(device)) {
      response.put(id, undefined)
      return 'gone'
    }
    const details = await Promise.all(this.#detailsOf([device], latest, signal))
    signal?.throwIfAborted()
    const fields = Object.assign({}, ...details.map(detail => detail.get(id)))
    response.put(id, cached => ({ ...merge(device, cached), ...fields }))
    // If the whole list was loaded meanwhile, it already has the newer record, but lacks these details.
    response.mergeFields(new Map([[id, fields]]))
    return 'found'
  }

  /**
   * Returns a device of the user. The list leaves out suspended devices, so they are loaded, with their status, but
   * without their plan. Undefined if the user doesn't have the device any more.
   */
  async find(id: string, signal?: AbortSignal): Promise<AppCameraModel | undefined> {
    const listed = this.services.devices.cameras.find(id)
    if (listed) return listed
    const device = await this.services.cloud.send(getCameraById(id), { signal })
    if (!device) return undefined
    const statuses = await this.services.statuses.getStatuses([id], signal).catch(error => {
      // Without its firmware version, the device would seem to lack some of its settings.
      if (AppFailure.from(error).isConnectionFailure) throw error
      return undefined
    })
    const status = statuses && statusOf(statuses, id)
    return { ...fromCameraModel(device), ...(status && getCameraFieldsFromStatus(status)) }
  }

  /**
   * Loads the date when the device was set up, as ISO 8601 text. There is no data from before this date. Undefined if
   * the request fails. Each device needs a request of its own, so the date is loaded only when it's needed, and then
   * cached.
   */
  async loadOnboardingDate({ id, cloudId }: AppCameraModel): Promise<string | undefined> {
    const cached = this.services.devices.cameras.find(id)?.onboardingDate
    if (cached) return cached
    const onboardingDate = await this.services.cloud.send(getOnboardDate(cloudId)).catch(error => {
      AppLogger.d(`Failed to load onboarding date for ${cloudId}: ${error}`)
      return undefined
    })
    if (onboardingDate) this.services.devices.cameras.change(id, () => ({ onboardingDate }))
    return onboardingDate
  }

  /** Updates the list of devices, and returns what it contained before. Keeps the details, such as statuses. */
  async #loadList(signal: AbortSignal | undefined) {
    const { cameras, restored } = this.services.devices
    const response = cameras.startRequest()
    const devices = (await this.services.cloud.send(getCameras(), { signal })).filter(isListed)
    // The response doesn't contain any details, so wait until the cached devices have been read.
    await restored
    signal?.throwIfAborted()
    const previous = cameras.records.value
    response.mergeAll(new Map(devices.map(device => [idOf(device), cached => merge(device, cached)])))
    return { devices, previous, response }
  }

  /**
   * Loads the details of the devices. Returns one promise for each request, so that no detail has to wait for the
   * others. The promises never reject.
   */
  #detailsOf(
    devices: readonly CameraModel[],
    latest: Promise<Fields | undefined>,
    signal: AbortSignal | undefined,
  ): readonly Promise<Fields>[] {
    const feeders = devices.filter(isFeeder)
    const own = devices.filter(({ isForeign }) => !isForeign)
    // The plan decides whether a device takes requests, so it's also loaded for shared devices that the user may control.
    const controllable = devices.filter(device => device.isForeign && hasPermission(device, 'requestOnDemand'))
    return [
      this.#getStatuses(devices, signal),
      ...(feeders.length > 0 ? [this.#getFeederStatuses(feeders, signal), this.#getFeederStates(feeders, signal)] : []),
      this.#getPlans(own, signal),
      this.#getPlans(controllable, signal),
      latest.then(byCloudId =>
        byCloudId
          ? byDevice(devices, device => byCloudId.get(String(device.deviceId)) ?? emptyLatestPhotoDetails)
          : new Map(),
      ),
    ]
  }

  async #getStatuses(devices: readonly CameraModel[], signal: AbortSignal | undefined): Promise<Fields> {
    const nonFeeders = devices.filter(device => !isFeeder(device))
    if (nonFeeders.length === 0) return new Map()
    const request = this.services.statuses.getStatuses(devices.map(idOf), signal)
    const statuses = await this.#orUndefined('statuses', request)
    return byDevice(nonFeeders, device => {
      const status = statuses && statusOf(statuses, idOf(device))
      return status ? getCameraFieldsFromStatus(status) : this.#withoutStatus(device)
    })
  }

  async #getFeederStatuses(feeders: readonly CameraModel[], signal: AbortSignal | undefined): Promise<Fields> {
    const ids = feeders.map(feeder => feeder.deviceId)
    const statuses = await this.#orUndefined('feeder statuses', this.services.statuses.getFeederStatuses(ids, signal))
    return byDevice(feeders, feeder => {
      const status = statuses?.find(({ deviceId }) => deviceId === feeder.deviceId)
      return status ? getCameraFieldsFromStatus(status) : this.#withoutStatus(feeder)
    })
  }

  /**
   * For a device whose status can't be loaded: keeps the cached status. If none is cached, or an empty one from before the
   * first sync, marks it as missing.
   */
  #withoutStatus(device: CameraModel): Partial<AppCameraModel> | undefined {
    const cached = this.services.devices.cameras.find(idOf(device))
    return cached && hasReportedStatus(cached) ? undefined : { statusIs: 'missing' }
  }

  async #getFeederStates(feeders: readonly CameraModel[], signal: AbortSignal | undefined): Promise<Fields> {
    const ids = feeders.map(feeder => feeder.deviceId)
    const request = sendInBatches(ids, batch => this.services.cloud.send(getFeederStates(batch), { signal }))
    const states = (await this.#orUndefined('feeder states', request))?.flat()
    return byDevice(feeders, feeder => {
      const state = states?.find(({ deviceId }) => deviceId === feeder.deviceId)
      return state && getCameraFieldsFromFeederState(state)
    })
  }

  async #getPlans(devices: readonly CameraModel[], signal: AbortSignal | undefined): Promise<Fields> {
    if (devices.length === 0) return new Map()
    // With paused plans: otherwise, the app would offer to buy a new one.
    const request = sendInBatches(devices.map(idOf), ids =>
      this.services.cloud.send(getCamerasPlan(ids, true), { signal }),
    )
    const plans = (await this.#orUndefined('plans', request))?.flat()
    if (!plans) return new Map()
    return byDevice(devices, device => {
      const plan = plans.find(({ cameraPlan }) => cameraPlan?.physicalDeviceIdentifier === idOf(device))
      return getCameraFieldsFromPlan(plan, device)
    })
  }

  /**
   * Loads the latest photo of each device. The keys are the server's numeric device IDs, since this request starts
   * before the devices are loaded.
   */
  async #getLatest(signal: AbortSignal | undefined): Promise<Fields | undefined> {
    const shortUrls = this.services.gatekeeper.isOn('cloudFrontShortenURL')
    const items = await this.#orUndefined(
      'latest pictures',
      this.services.cloud.send(getLatest({ shortUrls }), { signal }),
    )
    return items && new Map(items.map(item => [String(item.deviceId), getLatestPhotoDetails(item)]))
  }

  /** Returns details of devices. Undefined if the request fails. */
  async #orUndefined<T>(what: string, request: Promise<T>): Promise<T | undefined> {
    try {
      return await request
    } catch (error) {
      AppLogger.d(`Failed to load ${what}: ${error}`)
      const { isConnectionFailure, status = 0 } = AppFailure.from(error)
      if (isConnectionFailure || status >= 500) this.#lostRequests++
      return undefined
    }
  }
}

/**
 * Updates the cached record of a device. If the user may only view the device by now, its plan isn't loaded anymore, so
 * the cached plan is removed.
 */
const merge = (device: CameraModel, cached: AppCameraModel | undefined): AppCameraModel =>
  cached
    ? {
        ...cached,
        ...getCameraFieldsFromRegisteredDevice(device),
        ...(!hasPermission(device, 'requestOnDemand') && unknownPlan),
      }
    : fromCameraModel(device)

function byDevice(
  devices: readonly CameraModel[],
  fieldsOf: (device: CameraModel) => Partial<AppCameraModel> | undefined,
): Fields {
  return new Map(
    devices.flatMap(device => {
      const fields = fieldsOf(device)
      return fields ? [[idOf(device), fields] as const] : []
    }),
  )
}
