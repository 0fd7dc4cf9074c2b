import { getCameraStatuses } from '../../cloud/api_calls/devices'
import { getFeederStatuses } from '../../cloud/api_calls/feeders'
import { CloudProvider } from '../../cloud/cloud_provider'
import { sendInBatches } from '../../cloud/send_in_batches'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { DeviceStatusesModel, FeederStatusModel } from '../../models/camera/device_status'
import { CameraStatusModelDbProvider } from './stored_on_phone/camera_status_db_provider'

/** Loads the statuses of devices, and caches the latest status of each camera. */
export class DeviceStatusesUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new DeviceStatusesUseCase(get(CloudProvider), get(CameraStatusModelDbProvider)),
  )

  constructor(
    private readonly cloud: CloudProvider,
    private readonly storedStatuses: CameraStatusModelDbProvider,
  ) {}

  async getStatuses(ids: readonly string[], signal?: AbortSignal): Promise<DeviceStatusesModel> {
    const responses = await sendInBatches(ids, batch => this.cloud.send(getCameraStatuses(batch), { signal }))
    const statuses = {
      cameraStatuses: responses.flatMap(({ cameraStatuses }) => cameraStatuses),
      pwsStatuses: responses.flatMap(({ pwsStatuses }) => pwsStatuses),
    }
    void this.storedStatuses.putAll(statuses.cameraStatuses)
    return statuses
  }

  async getFeederStatuses(cloudIds: readonly number[], signal?: AbortSignal): Promise<readonly FeederStatusModel[]> {
    const statuses = await sendInBatches(cloudIds, ids => this.cloud.send(getFeederStatuses(ids), { signal }))
    return statuses.flat()
  }
}
