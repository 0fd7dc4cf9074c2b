import { CloudProvider } from '../../../cloud/cloud_provider'
import { getSettingsOfDevices } from '../../../cloud/operations/device_settings'
import { Gatekeeper } from '../../../diagnostics/gatekeeper'
import { inHome } from '../../../kernel/scope'
import { hasPermission } from '../../../models/camera/access_rights'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { LocalCamerasUseCase } from '../local_cameras_use_case'
import { canImportSetting, type Settings, settingDevice } from './settings'
import type { SettingsModel } from './settings_model'
import { settingsOfDevice } from './settings_validation'

/** A camera and how it is set. */
export interface CameraSettingsModel {
  readonly camera: AppCameraModel
  readonly settings: SettingsModel
}

const isCamera = ({ model }: AppCameraModel) => deviceTypeOf(model) === 'camera'

/** Knows which other cameras can take over what one is set to. */
export class MulticamUseCase {
  static readonly provided = inHome(
    get => new MulticamUseCase(get(CloudProvider), get(LocalCamerasUseCase), get(Gatekeeper)),
  )

  constructor(
    private readonly cloud: CloudProvider,
    private readonly local: LocalCamerasUseCase,
    private readonly gatekeeper: Gatekeeper,
  ) {}

  canCopyFrom(camera: AppCameraModel): boolean {
    return this.gatekeeper.isOn('settingsTransfer') && camera.hasSubscription && isCamera(camera)
  }

  /** The user's other cameras whose settings are at hand, in the order of the list. */
  sourcesFor({ id }: AppCameraModel): readonly AppCameraModel[] {
    return (this.local.cameras.records.value ?? []).filter(
      camera =>
        isCamera(camera) && camera.id !== id && hasPermission(camera, 'changeSettings') && camera.hasSubscription,
    )
  }

  /** The same with their settings. Those that the cloud leaves out can't be had. */
  async getDeviceListSettings(camera: AppCameraModel, signal?: AbortSignal): Promise<readonly CameraSettingsModel[]> {
    const candidates = this.sourcesFor(camera)
    if (candidates.length === 0) return []
    const answer = await this.cloud.send(getSettingsOfDevices(candidates.map(camera => camera.id)), { signal })
    return candidates.flatMap(camera => {
      if (!answer.has(camera.id)) return []
      return [{ camera, settings: settingsOfDevice(camera, answer.get(camera.id)).settings }]
    })
  }

  /** Those that can have the same value as the source. */
  matching(setting: Settings, source: CameraSettingsModel, candidates: readonly CameraSettingsModel[]) {
    const device = settingDevice(source.camera, source.settings)
    return candidates.filter(({ camera, settings }) =>
      canImportSetting(setting, device, settingDevice(camera, settings)),
    )
  }
}
