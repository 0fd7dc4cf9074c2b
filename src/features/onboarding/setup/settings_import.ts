import { DeviceRecordUseCase } from '../../../domain/devices/device_record_use_case'
import { type CameraSettingsModel, MulticamUseCase } from '../../../domain/devices/settings/multicam_use_case'
import { defaultSettingsOf, settingFactoryOf } from '../../../domain/devices/settings/setting_factory'
import { canImportSetting, copyCompatibleSettings, settingDevice } from '../../../domain/devices/settings/settings'
import { SettingsChanges } from '../../../domain/devices/settings/settings_changes'
import type { SettingsModel } from '../../../domain/devices/settings/settings_model'
import { SettingsUseCase } from '../../../domain/devices/settings/settings_use_case'
import { AppFailure } from '../../../kernel/failure'
import { inHome } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'

export interface ImportChoice {
  readonly target: CameraSettingsModel
  /** The user's cameras that could lend their settings, in the order of the list. */
  readonly sources: readonly CameraSettingsModel[]
}

/** Sets a camera as another one is set, as far as both can be set alike. */
export class SettingsImport {
  static readonly provided = inHome(
    get =>
      new SettingsImport(get(SettingsUseCase), get(SettingsChanges), get(DeviceRecordUseCase), get(MulticamUseCase)),
  )

  constructor(
    private readonly settings: Pick<SettingsUseCase, 'load'>,
    private readonly changes: Pick<SettingsChanges, 'save'>,
    private readonly records: Pick<DeviceRecordUseCase, 'save'>,
    private readonly multicam: Pick<MulticamUseCase, 'getDeviceListSettings'>,
  ) {}

  async load(camera: AppCameraModel, signal?: AbortSignal): Promise<ImportChoice> {
    const [{ settings }, sources] = await Promise.all([
      this.settings.load(camera),
      this.multicam.getDeviceListSettings(camera, signal),
    ])
    return { target: { camera, settings }, sources }
  }

  /** Fails when the camera doesn't take them, or the cloud can't be reached now. */
  async bringOver(source: CameraSettingsModel, target: CameraSettingsModel): Promise<void> {
    const [from, to] = [source, target].map(({ camera, settings }) => settingDevice(camera, settings))
    if (!from || !to) return
    await this.#save(target.camera, copyCompatibleSettings(from, to))
    const { timezone } = source.camera
    const isOther = timezone !== undefined && timezone !== target.camera.timezone
    if (isOther && canImportSetting('timezone', from, to)) await this.records.save(target.camera.id, { timezone })
  }

  /** How the maker sets a new device of the kind; undefined where nobody has told. */
  defaultsOf({ model }: AppCameraModel): SettingsModel | undefined {
    const factory = settingFactoryOf(model)
    return factory.isGeneral ? undefined : defaultSettingsOf(factory)
  }

  async reset(camera: AppCameraModel): Promise<void> {
    const defaults = this.defaultsOf(camera)
    if (!defaults) throw new AppFailure('refused', 'Nobody knows how the device is set at first')
    // What a device does once isn't a setting to go back to.
    const { sdFormatRequired, firmwareUploadRequired, ...settings } = defaults
    await this.#save(camera, settings)
  }

  async #save(camera: AppCameraModel, change: SettingsModel): Promise<void> {
    if (Object.keys(change).length === 0) return
    const { refused } = await this.changes.save(camera, change, { canWait: false })
    if (refused.length > 0) throw new AppFailure('refused', 'The camera doesn’t take the settings')
  }
}
