import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import { getCameraStatuses } from '../../cloud/operations/devices'
import { getFeederStatuses } from '../../cloud/operations/feeders'
import { AppLogger } from '../../diagnostics/app_logger'
import { inHome } from '../../kernel/scope'
import type { DeviceStatusesModel, FeederStatusModel } from '../../models/camera/device_status'
import { Choices, userChoice } from '../../storage/choices'
import { CameraStatusModelDbProvider } from './camera_status_db_provider'

/** When the statuses of all devices of a kind were last told. */
const toldAt = userChoice(
  'statuses_told_at',
  z.object({ cameras: z.optional(z.number()), feeders: z.optional(z.number()) }),
  {},
)
type Kind = 'cameras' | 'feeders'

/** How the devices are doing. The last status of each camera stays on the phone. */
export class DeviceStatusesUseCase {
  static readonly provided = inHome(
    get => new DeviceStatusesUseCase(get(CloudProvider), get(CameraStatusModelDbProvider), get(Choices)),
  )

  constructor(
    private readonly cloud: CloudProvider,
    private readonly store: CameraStatusModelDbProvider,
    private readonly choices: Choices,
  ) {}

  /** In milliseconds; weather stations come with the cameras. */
  lastToldAt(kind: Kind): number | undefined {
    return this.choices.of(toldAt).value[kind]
  }

  async getStatuses(ids: readonly string[], signal?: AbortSignal): Promise<DeviceStatusesModel> {
    const statuses = await this.cloud.send(getCameraStatuses(ids), { signal })
    this.#noteAnswer('cameras')
    this.store
      .putAll(statuses.cameraStatuses)
      .catch(error => AppLogger.e('The statuses of the cameras can not be kept', error))
    return statuses
  }

  async getFeederStatuses(cloudIds: readonly number[], signal?: AbortSignal): Promise<readonly FeederStatusModel[]> {
    const statuses = await this.cloud.send(getFeederStatuses(cloudIds), { signal })
    this.#noteAnswer('feeders')
    return statuses
  }

  #noteAnswer(kind: Kind): void {
    this.choices.change(toldAt, known => ({ ...known, [kind]: Date.now() }))
  }
}
