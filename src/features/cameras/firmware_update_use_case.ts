import { firmwareUpdate } from '../../cloud/api_calls/firmware_updates'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { BreadCrumbProvider } from '../../domain/devices/status_events/bread_crumb_provider'
import { provideWhileSignedIn } from '../../kernel/scope'

/** Requests firmware updates of devices. */
export class FirmwareUpdateUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new FirmwareUpdateUseCase(get(CloudProvider), get(CamerasBloc), get(BreadCrumbProvider)),
  )

  constructor(
    private readonly cloud: CloudProvider,
    private readonly cameras: CamerasBloc,
    private readonly statusEvents: BreadCrumbProvider,
  ) {}

  /**
   * Resolves when the server has accepted the request. The device updates at its next sync. Rejects if the request is
   * refused.
   */
  async update(id: string): Promise<void> {
    try {
      await this.cloud.send(firmwareUpdate(id))
    } catch (error) {
      AppLogger.i(`Error during firmware update request ${error}`)
      throw error
    }
    void this.cameras.refreshItem(id)
    void this.statusEvents.request.reload()
  }
}
