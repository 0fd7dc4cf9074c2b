import { provideWhileSignedIn } from '../../../kernel/scope'
import { type AppCameraModel, getCameraFieldsFromActivity } from '../../../models/camera/app_camera_model'
import { SettingsChangeQueue } from '../settings/settings_change_queue'
import { LocalCamerasUseCase } from '../stored_on_phone/local_cameras_use_case'

/** Turns on a device's on-demand setting, so that users can request photos at any time. */
export class EnablePhotoRequestsUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new EnablePhotoRequestsUseCase(get(SettingsChangeQueue), get(LocalCamerasUseCase)),
  )

  constructor(
    private readonly settings: Pick<SettingsChangeQueue, 'save'>,
    private readonly devices: LocalCamerasUseCase,
  ) {}

  /**
   * Changes the camera's setting so that users can request photos. Resolves when the server has accepted the change.
   * The camera receives it later.
   */
  async turnOn(camera: AppCameraModel): Promise<void> {
    await this.settings.save(camera, { onDemand: true }, { canWait: false })
    this.devices.cameras.change(camera.id, () => getCameraFieldsFromActivity({ onDemandState: 'onDemandPending' }))
  }
}
