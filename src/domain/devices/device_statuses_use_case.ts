import { CloudProvider } from '../../cloud/cloud_provider'
import { getCameraStatuses } from '../../cloud/operations/devices'
import { getFeederStatuses } from '../../cloud/operations/feeders'
import { AppLogger } from '../../diagnostics/app_logger'
import { inHome } from '../../kernel/scope'
import type { DeviceStatusesModel, FeederStatusModel } from '../../models/camera/device_status'
import { CameraStatusModelDbProvider } from './camera_status_db_provider'

/** How the devices are doing. The last status of each camera stays on the phone. */
export class DeviceStatusesUseCase {
  static readonly provided = inHome(
    get => new DeviceStatusesUseCase(get(CloudProvider), get(CameraStatusModelDbProvider)),
  )

  constructor(
    private readonly cloud: CloudProvider,
    private readonly store: CameraStatusModelDbProvider,
  ) {}

  async getStatuses(ids: readonly string[], signal?: AbortSignal): Promise<DeviceStatusesModel> {
    const statuses = await this.cloud.send(getCameraStatuses(ids), { signal })
    this.store
      .putAll(statuses.cameraStatuses)
      .catch(error => AppLogger.e('The statuses of the cameras can not be kept', error))
    return statuses
  }

  /** Never fails: a feeder without a status is better than no list. */
  async getFeederStatuses(cloudIds: readonly number[], signal?: AbortSignal): Promise<readonly FeederStatusModel[]> {
    try {
      return await this.cloud.send(getFeederStatuses(cloudIds), { signal })
    } catch (error) {
      AppLogger.d(`No feeder statuses: ${error}`)
      return []
    }
  }
}
