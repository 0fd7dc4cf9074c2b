import { CloudProvider } from '../../cloud/cloud_provider'
import { firmwareUpdate } from '../../cloud/operations/devices'
import { AppLogger } from '../../diagnostics/app_logger'
import { BreadCrumbProvider } from '../../domain/devices/bread_crumb_provider'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { inHome } from '../../kernel/scope'

/** Asks devices to install the newest firmware. */
export class FirmwareUseCase {
  static readonly provided = inHome(
    get => new FirmwareUseCase(get(CloudProvider), get(CamerasBloc), get(BreadCrumbProvider)),
  )

  constructor(
    private readonly cloud: CloudProvider,
    private readonly cameras: CamerasBloc,
    private readonly crumbs: BreadCrumbProvider,
  ) {}

  /** Ends when the cloud has taken the request; the device follows when it is next in touch. Fails when it was refused. */
  async update(id: string): Promise<void> {
    try {
      await this.cloud.send(firmwareUpdate(id))
    } catch (error) {
      AppLogger.i(`Error during firmware update request ${error}`)
      throw error
    }
    void this.cameras.refreshItem(id)
    void this.crumbs.refresh()
  }
}
