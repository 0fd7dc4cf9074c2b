import { CloudProvider } from '../../cloud/cloud_provider'
import { syncDevice } from '../../cloud/operations/devices'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'
import type { DeviceSyncModel } from '../../models/camera/device_sync_model'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { LocalCamerasUseCase } from './local_cameras_use_case'

export interface DevicePlace {
  readonly coordinates?: LocationCoordinates | undefined
  /** Whole degrees clockwise from north. */
  readonly angle?: number | undefined
}

/** Writes down where a device stands and looks: in the cloud, and then wherever the app shows the device. */
export class DevicePlaceUseCase {
  static readonly provided = inHome(get => new DevicePlaceUseCase(get(CloudProvider), get(LocalCamerasUseCase)))

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly local: Pick<LocalCamerasUseCase, 'cameras'>,
  ) {}

  /** Fails when the cloud hasn't taken it; then nothing has changed. */
  async save(cameraId: string, { coordinates, angle }: DevicePlace): Promise<void> {
    const action = { physicalDeviceIdentifier: cameraId, actionHappenedMs: Date.now() }
    const actions: DeviceSyncModel[] = []
    if (coordinates) {
      const syncContent = { longitude: coordinates.lon, latitude: coordinates.lat }
      actions.push({ ...action, actionType: 'moved', syncContent })
    }
    if (angle !== undefined) actions.push({ ...action, actionType: 'rotated', syncContent: { angle } })
    const refused = await this.cloud.send(syncDevice(actions))
    if (refused.length > 0) {
      AppLogger.e(`The cloud refused ${refused.length} of ${actions.length} changes of a device’s place`)
      throw new AppFailure('refused', 'The device’s place was refused')
    }
    this.local.cameras.change(cameraId, () => ({
      ...(coordinates && { lat: coordinates.lat, lon: coordinates.lon }),
      ...(angle !== undefined && { rotateAngle: angle }),
    }))
  }
}
