import { CloudProvider } from '../../cloud/cloud_provider'
import { getCameraById, getCameras, getOnboardDate } from '../../cloud/operations/devices'
import { getFeederStates } from '../../cloud/operations/feeders'
import { getLatest } from '../../cloud/operations/gallery'
import { getCamerasPlan } from '../../cloud/operations/plans'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { inHome } from '../../kernel/scope'
import { hasPermission } from '../../models/camera/access_rights'
import type { ActivationState } from '../../models/camera/activation_state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraModel } from '../../models/camera/camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { statusOf } from '../../models/camera/device_status'
import {
  feederStateFields,
  fromCameraModel,
  planFields,
  registrationFields,
  statusFields,
} from '../../models/camera/from_camera_model'
import { DeviceStatusesUseCase } from './device_statuses_use_case'
import { latestPicture, noPicture } from './latest_picture'
import { LocalCamerasUseCase } from './local_cameras_use_case'
import { peopleProperties } from './people_properties'

type Fields = ReadonlyMap<string, Partial<AppCameraModel>>

const gone: readonly ActivationState[] = ['unknown', 'detached', 'suspended']
const isListed = ({ lifecycleState }: CameraModel) => !gone.includes(lifecycleState)
const isFeeder = ({ deviceModel }: CameraModel) => deviceTypeOf(deviceModel) === 'feeder'
const idOf = (device: CameraModel) => device.physicalDeviceIdentifier

/**
 * Brings the user's devices from the cloud into the app's list. They show as soon as they are there; how they are doing,
 * their plans and their latest pictures join them as they come, and what doesn't come stays as it was.
 */
export class CamerasUseCase {
  static readonly provided = inHome(
    get =>
      new CamerasUseCase(
        get(CloudProvider),
        get(LocalCamerasUseCase),
        get(DeviceStatusesUseCase),
        get(Gatekeeper),
        get(AnalyticsUseCase),
      ),
  )

  constructor(
    private readonly cloud: CloudProvider,
    private readonly local: LocalCamerasUseCase,
    private readonly statuses: DeviceStatusesUseCase,
    private readonly gatekeeper: Gatekeeper,
    private readonly analytics?: Pick<AnalyticsUseCase, 'updateUserProperties'>,
  ) {}

  /** Ends when the devices are there. Fails when they don't come; then the list stays as it is. */
  async load(signal?: AbortSignal): Promise<void> {
    const answer = this.local.cameras.ask()
    const latest = this.#getLatest(signal)
    const devices = (await this.cloud.send(getCameras(), { signal })).filter(isListed)
    // Else a device that the phone knows would begin without its status.
    await this.local.restored
    signal?.throwIfAborted()
    const byId = new Map(devices.map(device => [idOf(device), device]))
    answer.putAll([...byId.keys()], (id, former) => merge(byId.get(id) as CameraModel, former))

    const join = (fields: Fields) => signal?.aborted || answer.join(fields)
    const details = this.#detailsOf(devices, latest, signal).map(detail => detail.then(join))
    void Promise.all(details).then(() => {
      if (signal?.aborted) return
      void this.analytics?.updateUserProperties(peopleProperties(this.local.cameras.records.value))
    })
  }

  /** Which devices there are and what the user may do with them, without how they are doing. */
  async loadRecords(signal?: AbortSignal): Promise<'new' | 'same'> {
    const answer = this.local.cameras.ask()
    const devices = (await this.cloud.send(getCameras(), { signal })).filter(isListed)
    await this.local.restored
    signal?.throwIfAborted()
    const isNew = devices.some(device => !this.local.cameras.find(idOf(device)))
    const byId = new Map(devices.map(device => [idOf(device), device]))
    answer.putAll([...byId.keys()], (id, former) => merge(byId.get(id) as CameraModel, former))
    return isNew ? 'new' : 'same'
  }

  /** One device with all its details. One that the user doesn't have any more leaves the list. */
  async loadOne(id: string, signal?: AbortSignal): Promise<'found' | 'gone'> {
    const answer = this.local.cameras.ask()
    const latest = this.#getLatest(signal)
    const device = await this.cloud.send(getCameraById(id), { signal })
    if (!device || !isListed(device)) {
      answer.put(id, undefined)
      return 'gone'
    }
    const details = await Promise.all(this.#detailsOf([device], latest, signal))
    signal?.throwIfAborted()
    const fields = Object.assign({}, ...details.map(detail => detail.get(id)))
    answer.put(id, known => ({ ...merge(device, known), ...fields }))
    return 'found'
  }

  /**
   * Since when a device can have anything to tell, as ISO text by its own clock. Undefined when nobody knows. The list
   * doesn't show it and each device has a request of its own, so it is asked for by whoever needs it, once.
   */
  async loadOnboardingDate({ id, cloudId }: AppCameraModel): Promise<string | undefined> {
    const known = this.local.cameras.find(id)?.onboardingDate
    if (known) return known
    const onboardingDate = await this.#orNothing(
      `onboarding date for ${cloudId}`,
      this.cloud.send(getOnboardDate(cloudId)),
    )
    if (onboardingDate) this.local.cameras.change(id, () => ({ onboardingDate }))
    return onboardingDate
  }

  /** Each ends when its answer is there, or empty when it doesn't come: none of them is worth waiting for another. */
  #detailsOf(
    devices: readonly CameraModel[],
    latest: Promise<Fields | undefined>,
    signal: AbortSignal | undefined,
  ): readonly Promise<Fields>[] {
    const feeders = devices.filter(isFeeder)
    return [
      this.#getStatuses(devices, signal),
      ...(feeders.length > 0 ? [this.#getFeederStatuses(feeders, signal), this.#getFeederStates(feeders, signal)] : []),
      this.#getPlans(devices, signal),
      latest.then(byCloudId =>
        byCloudId ? byDevice(devices, device => byCloudId.get(String(device.deviceId)) ?? noPicture) : new Map(),
      ),
    ]
  }

  async #getStatuses(devices: readonly CameraModel[], signal: AbortSignal | undefined): Promise<Fields> {
    const reporting = devices.filter(device => !isFeeder(device))
    if (reporting.length === 0) return new Map()
    const asked = this.statuses.getStatuses(devices.map(idOf), signal)
    const statuses = await this.#orNothing('statuses', asked)
    if (!statuses) return this.#withoutStatuses(reporting, 'cameras')
    return byDevice(reporting, device => {
      const status = statusOf(statuses, idOf(device))
      return status ? statusFields(status) : this.#withoutStatus(device)
    })
  }

  async #getFeederStatuses(feeders: readonly CameraModel[], signal: AbortSignal | undefined): Promise<Fields> {
    const ids = feeders.map(feeder => feeder.deviceId)
    const statuses = await this.#orNothing('feeder statuses', this.statuses.getFeederStatuses(ids, signal))
    if (!statuses) return this.#withoutStatuses(feeders, 'feeders')
    return byDevice(feeders, feeder => {
      const status = statuses.find(({ deviceId }) => deviceId === feeder.deviceId)
      return status ? statusFields(status) : this.#withoutStatus(feeder)
    })
  }

  #withoutStatuses(devices: readonly CameraModel[], kind: 'cameras' | 'feeders'): Fields {
    const statusToldAt = this.statuses.lastToldAt(kind)
    return byDevice(devices, device => this.#withoutStatus(device, statusToldAt))
  }

  /** One that didn't come doesn't make the last one untrue: the card tells how old it is. */
  #withoutStatus(device: CameraModel, statusToldAt?: number): Partial<AppCameraModel> | undefined {
    const known = this.local.cameras.find(idOf(device))
    return known?.statusIs === 'known' ? { statusToldAt: known.statusToldAt ?? statusToldAt } : { statusIs: 'missing' }
  }

  async #getFeederStates(feeders: readonly CameraModel[], signal: AbortSignal | undefined): Promise<Fields> {
    const ids = feeders.map(feeder => feeder.deviceId)
    const states = await this.#orNothing('feeder states', this.cloud.send(getFeederStates(ids), { signal }))
    return byDevice(feeders, feeder => {
      const state = states?.find(({ deviceId }) => deviceId === feeder.deviceId)
      return state && feederStateFields(state)
    })
  }

  /** Who doesn't see the plan of a shared device isn't told of one. */
  async #getPlans(devices: readonly CameraModel[], signal: AbortSignal | undefined): Promise<Fields> {
    const visible = devices.filter(device => hasPermission(device, 'viewSubscription'))
    if (visible.length === 0) return new Map()
    const hasReactivations = this.gatekeeper.isOn('newSubscriptionOnboardingFlow')
    const asked = this.cloud.send(getCamerasPlan(visible.map(idOf), hasReactivations), { signal })
    const plans = await this.#orNothing('plans', asked)
    if (!plans) return new Map()
    return byDevice(visible, device => {
      const plan = plans.find(({ cameraPlan }) => cameraPlan?.physicalDeviceIdentifier === idOf(device))
      return planFields(plan, device)
    })
  }

  /** By the cloud's numbers, since it is asked beside the devices. */
  async #getLatest(signal: AbortSignal | undefined): Promise<Fields | undefined> {
    const shortUrls = this.gatekeeper.isOn('cloudFrontShortenURL')
    const items = await this.#orNothing('latest pictures', this.cloud.send(getLatest({ shortUrls }), { signal }))
    return items && new Map(items.map(item => [String(item.deviceId), latestPicture(item, shortUrls)]))
  }

  async #orNothing<T>(what: string, answer: Promise<T>): Promise<T | undefined> {
    try {
      return await answer
    } catch (error) {
      AppLogger.d(`No ${what}: ${error}`)
      return undefined
    }
  }
}

const merge = (device: CameraModel, known: AppCameraModel | undefined): AppCameraModel =>
  known ? { ...known, ...registrationFields(device) } : fromCameraModel(device)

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
