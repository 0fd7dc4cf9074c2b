import { CloudProvider } from '../../../cloud/cloud_provider'
import { getSettingsOfDevices, setSettingsOfDevices } from '../../../cloud/operations/device_settings'
import { Gatekeeper } from '../../../diagnostics/gatekeeper'
import { inHome } from '../../../kernel/scope'
import { hasPermission } from '../../../models/camera/access_rights'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { sameValue } from '../../../utils/same_value'
import { LocalCamerasUseCase } from '../local_cameras_use_case'
import { withConsequences } from './setting_choices'
import { defaultSettingsOf, settingFactoryOf } from './setting_factory'
import { canImportSetting, type Settings } from './settings'
import { type SettingsMember, type SettingsModel, settingsRequest, statusSettingsFromValues } from './settings_model'
import { settingDevice } from './settings_use_case'
import { validateSettings } from './settings_validation'

/** A camera and how it is set. */
export interface CameraSettingsModel {
  readonly camera: AppCameraModel
  readonly settings: SettingsModel
}

const isCamera = ({ model }: AppCameraModel) => deviceTypeOf(model) === 'camera'

/** Copies what one camera is set to over to others. */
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

  /** The user's other cameras with their settings, in the order of the list. Those that the cloud leaves out can't be had. */
  async getDeviceListSettings({ id }: AppCameraModel, signal?: AbortSignal): Promise<readonly CameraSettingsModel[]> {
    const candidates = (this.local.cameras.records.value ?? []).filter(
      camera =>
        isCamera(camera) && camera.id !== id && hasPermission(camera, 'changeSettings') && camera.hasSubscription,
    )
    if (candidates.length === 0) return []
    const answer = await this.cloud.send(getSettingsOfDevices(candidates.map(camera => camera.id)), { signal })
    return candidates.flatMap(camera => {
      if (!answer.has(camera.id)) return []
      const defaults = defaultSettingsOf(settingFactoryOf(camera.model))
      const told = statusSettingsFromValues(answer.get(camera.id), defaults)
      return [{ camera, settings: validateSettings(told, camera.model, camera.firmware).settings }]
    })
  }

  /** Those that can have the same value as the source. */
  matching(setting: Settings, source: CameraSettingsModel, candidates: readonly CameraSettingsModel[]) {
    const device = settingDevice(source.camera, source.settings)
    return candidates.filter(({ camera, settings }) =>
      canImportSetting(setting, device, settingDevice(camera, settings)),
    )
  }

  /** Gives the ids of the cameras that refused. Those that are set so already aren't bothered. */
  async copy(change: SettingsModel, targets: readonly CameraSettingsModel[]): Promise<readonly string[]> {
    const members = Object.keys(change) as SettingsMember[]
    const requests = targets
      .filter(({ settings }) => members.some(member => !sameValue(settings[member], change[member])))
      .map(({ camera, settings }) => {
        const whole = withConsequences(change, settingDevice(camera, settings))
        return [camera.id, settingsRequest(settings, whole)] as const
      })
    return requests.length === 0 ? [] : this.cloud.send(setSettingsOfDevices(new Map(requests)))
  }
}
