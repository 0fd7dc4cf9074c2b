import { inHome } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { LocalCamerasUseCase } from './local_cameras_use_case'
import { SettingsUseCase } from './settings/settings_use_case'

/** Lets a device take requests that was set to take none. */
export class QuickConnectUseCase {
  static readonly provided = inHome(get => new QuickConnectUseCase(get(SettingsUseCase), get(LocalCamerasUseCase)))

  constructor(
    private readonly settings: Pick<SettingsUseCase, 'load' | 'update'>,
    private readonly local: LocalCamerasUseCase,
  ) {}

  /** Ends when the change waits for the device. */
  async turnOn(camera: AppCameraModel): Promise<void> {
    const present = await this.settings.load(camera)
    if (!present.settings.onDemand) await this.settings.update(camera, present, { onDemand: true })
    this.local.cameras.change(camera.id, () => ({ onDemandState: 'onDemandPending' }))
  }
}
