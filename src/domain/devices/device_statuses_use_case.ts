import * as z from 'zod/mini'
import { getCameraStatuses } from '../../cloud/api_calls/devices'
import { getFeederStatuses } from '../../cloud/api_calls/feeders'
import { CloudProvider } from '../../cloud/cloud_provider'
import { sendInBatches } from '../../cloud/send_in_batches'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { DeviceStatusesModel, FeederStatusModel } from '../../models/camera/device_status'
import { defineUserPreference, PreferenceStore } from '../../storage/preference_store'
import { CameraStatusModelDbProvider } from './stored_on_phone/camera_status_db_provider'

const statusesReceivedAt = defineUserPreference(
  'statuses_told_at',
  z.object({ cameras: z.optional(z.number()), feeders: z.optional(z.number()) }),
  {},
)
type Kind = 'cameras' | 'feeders'

/** Loads the statuses of devices, and caches the latest status of each camera. */
export class DeviceStatusesUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new DeviceStatusesUseCase(get(CloudProvider), get(CameraStatusModelDbProvider), get(PreferenceStore)),
  )

  constructor(
    private readonly cloud: CloudProvider,
    private readonly storedStatuses: CameraStatusModelDbProvider,
    private readonly preferences: PreferenceStore,
  ) {}

  /**
   * When the statuses of this kind of device were last received, in milliseconds. Weather stations count as cameras.
   */
  lastReceivedAt(kind: Kind): number | undefined {
    return this.preferences.of(statusesReceivedAt).value[kind]
  }

  async getStatuses(ids: readonly string[], signal?: AbortSignal): Promise<DeviceStatusesModel> {
    const responses = await sendInBatches(ids, batch => this.cloud.send(getCameraStatuses(batch), { signal }))
    const statuses = {
      cameraStatuses: responses.flatMap(({ cameraStatuses }) => cameraStatuses),
      pwsStatuses: responses.flatMap(({ pwsStatuses }) => pwsStatuses),
    }
    this.#saveResponseTime('cameras')
    void this.storedStatuses.putAll(statuses.cameraStatuses)
    return statuses
  }

  async getFeederStatuses(cloudIds: readonly number[], signal?: AbortSignal): Promise<readonly FeederStatusModel[]> {
    const statuses = await sendInBatches(cloudIds, ids => this.cloud.send(getFeederStatuses(ids), { signal }))
    this.#saveResponseTime('feeders')
    return statuses.flat()
  }

  #saveResponseTime(kind: Kind): void {
    this.preferences.change(statusesReceivedAt, current => ({ ...current, [kind]: Date.now() }))
  }
}
