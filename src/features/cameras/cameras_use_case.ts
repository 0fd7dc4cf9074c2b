import type { CloudProvider } from '../../cloud/cloud_provider'
import { getCameraById, getCameras, getOnboardDate } from '../../cloud/operations/devices'
import { getFeederStates } from '../../cloud/operations/feeders'
import { getLatest } from '../../cloud/operations/gallery'
import { getCamerasPlan } from '../../cloud/operations/plans'
import { AppLogger } from '../../diagnostics/app_logger'
import type { Gatekeeper } from '../../diagnostics/gatekeeper'
import { hasPermission } from '../../models/camera/access_rights'
import type { ActivationState } from '../../models/camera/activation_state'
import { type AppCameraModel, mergeWithCached, withFeederState } from '../../models/camera/app_camera_model'
import type { CameraModel } from '../../models/camera/camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { type DeviceStatusesModel, statusOf } from '../../models/camera/device_status'
import type { FeederStateModel } from '../../models/camera/feeder_state'
import { fromCameraModel } from '../../models/camera/from_camera_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { nextTask } from '../../utils/next_task'
import type { DeviceStatusesUseCase } from './device_statuses_use_case'
import { keptPicture, latestPicture } from './latest_picture'
import type { LocalCamerasUseCase } from './local_cameras_use_case'

const gone: readonly ActivationState[] = ['unknown', 'detached', 'suspended']
const isListed = ({ lifecycleState }: CameraModel) => !gone.includes(lifecycleState)
const isFeeder = ({ deviceModel }: CameraModel) => deviceTypeOf(deviceModel) === 'feeder'

const noStatuses: DeviceStatusesModel = { cameraStatuses: [], pwsStatuses: [] }

/**
 * Brings the user's devices from the cloud, each with all that its card shows. What was loaded is kept on the phone.
 * Without the devices, their statuses or their plans a load fails; the rest may be missing.
 */
export class CamerasUseCase {
  constructor(
    private readonly cloud: CloudProvider,
    private readonly local: LocalCamerasUseCase,
    private readonly statuses: DeviceStatusesUseCase,
    private readonly gatekeeper: Gatekeeper,
  ) {}

  async getCameras(signal?: AbortSignal): Promise<readonly AppCameraModel[]> {
    const latest = this.#getLatest(signal)
    const [all, cached] = await Promise.all([this.cloud.send(getCameras(), { signal }), this.local.getCameras()])
    const devices = all.filter(isListed)
    const cameras = await this.#complete(devices, cached, latest, signal)
    void this.#keep(cameras, cached, signal)
    return cameras
  }

  /** Undefined when the user doesn't have the device any more. */
  async getCamera(id: string, signal?: AbortSignal): Promise<AppCameraModel | undefined> {
    const latest = this.#getLatest(signal)
    const [device, cached] = await Promise.all([
      this.cloud.send(getCameraById(id), { signal }),
      this.local.getCamera(id),
    ])
    if (!device || !isListed(device)) return undefined
    const [camera] = await this.#complete([device], cached ? [cached] : [], latest, signal)
    if (camera) await this.local.cacheCamera(camera)
    return camera
  }

  /** Writing sixty records takes an old phone as long as drawing them, which goes first. */
  async #keep(
    cameras: readonly AppCameraModel[],
    cached: readonly AppCameraModel[],
    signal: AbortSignal | undefined,
  ): Promise<void> {
    await nextTask()
    await this.local.cacheCameras(cameras)
    await this.#askForOnboardingDates(cameras, cached, signal)
  }

  async #complete(
    devices: readonly CameraModel[],
    cached: readonly AppCameraModel[],
    latest: Promise<readonly GalleryItemModel[] | undefined>,
    signal: AbortSignal | undefined,
  ): Promise<readonly AppCameraModel[]> {
    const ids = devices.map(device => device.physicalDeviceIdentifier)
    const feeders = devices.filter(isFeeder).map(device => device.deviceId)
    const withPlan = devices.filter(device => hasPermission(device, 'viewSubscription'))
    const [statuses, feederStatuses, feederStates, plans] = await Promise.all([
      ids.length > 0 ? this.statuses.getStatuses(ids, signal) : noStatuses,
      feeders.length > 0 ? this.statuses.getFeederStatuses(feeders, signal) : [],
      feeders.length > 0 ? this.#getFeederStates(feeders, signal) : [],
      withPlan.length > 0 ? this.#getPlans(withPlan, signal) : [],
    ])
    const items = await latest
    await nextTask()
    return devices.map(device => {
      const { deviceId, physicalDeviceIdentifier: id } = device
      const known = cached.find(camera => camera.cloudId === deviceId)
      const item = items?.find(each => each.deviceId === deviceId)
      const status = isFeeder(device) ? feederStatuses.find(each => each.deviceId === deviceId) : statusOf(statuses, id)
      const feederState = feederStates.find(each => each.deviceId === deviceId)
      const camera = fromCameraModel(device, {
        status,
        subscription: plans.find(plan => plan.cameraPlan?.physicalDeviceIdentifier === id),
        feederStateModel: feederState,
        ...(item && latestPicture(item, this.#hasShortUrls)),
        // The pictures didn't come: those that were there are still true.
        ...(!items && known && keptPicture(known)),
      })
      // A status that didn't come doesn't make the last one untrue: the card tells how old it is.
      const merged = mergeWithCached(camera, known, { keepStatus: !status })
      return feederState ? withFeederState(merged, feederState) : merged
    })
  }

  get #hasShortUrls(): boolean {
    return this.gatekeeper.isOn('cloudFrontShortenURL')
  }

  async #getLatest(signal: AbortSignal | undefined): Promise<readonly GalleryItemModel[] | undefined> {
    try {
      return await this.cloud.send(getLatest({ shortUrls: this.#hasShortUrls }), { signal })
    } catch (error) {
      AppLogger.d(`No latest pictures: ${error}`)
      return undefined
    }
  }

  async #getFeederStates(cloudIds: readonly number[], signal?: AbortSignal): Promise<readonly FeederStateModel[]> {
    try {
      return await this.cloud.send(getFeederStates(cloudIds), { signal })
    } catch (error) {
      AppLogger.d(`No feeder states: ${error}`)
      return []
    }
  }

  #getPlans(devices: readonly CameraModel[], signal: AbortSignal | undefined) {
    const ids = devices.map(device => device.physicalDeviceIdentifier)
    return this.cloud.send(getCamerasPlan(ids, this.gatekeeper.isOn('newSubscriptionOnboardingFlow')), { signal })
  }

  /**
   * There is a request for each device, and no card shows the date. So nobody waits for them, and they go one after the
   * other to leave the line to pictures. A device that is new among known ones has its turn at the next load.
   */
  async #askForOnboardingDates(
    cameras: readonly AppCameraModel[],
    cached: readonly AppCameraModel[],
    signal: AbortSignal | undefined,
  ): Promise<void> {
    const isWanted = (id: string) => cached.length === 0 || cached.some(camera => camera.id === id)
    for (const camera of cameras) {
      if (signal?.aborted) return
      if (camera.onboardingDate || !isWanted(camera.id)) continue
      try {
        const onboardingDate = await this.cloud.send(getOnboardDate(camera.cloudId), { signal })
        if (onboardingDate) await this.local.cacheOnboardingDate(camera.id, onboardingDate)
      } catch (error) {
        AppLogger.d(`No onboarding date for ${camera.cloudId}: ${error}`)
      }
    }
  }
}
