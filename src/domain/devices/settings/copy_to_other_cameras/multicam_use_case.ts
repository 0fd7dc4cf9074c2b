/*
 * Works out between which of the user's cameras settings can be copied. The phone's camera list is
 * filtered first, then one request loads the settings of the cameras that remain, and the
 * resulting pairs fit `copyTargets` as its candidates. That last step sends no request, so it can
 * run for one setting after another with the same candidates. The class doesn't keep the loaded
 * settings, so the caller has to hold on to them.
 */
import { getSettingsOfMultipleDevices } from '../../../../cloud/api_calls/device_settings'
import { CloudProvider } from '../../../../cloud/cloud_provider'
import { Gatekeeper } from '../../../../diagnostics/feature_flags/gatekeeper'
import { provideWhileSignedIn } from '../../../../kernel/scope'
import type { AppCameraModel } from '../../../../models/camera/app_camera_model'
import { hasPermission } from '../../../../models/camera/device_access_rights'
import { deviceTypeOf } from '../../../../models/camera/device_kind'
import { hasRunningPlan } from '../../../../models/camera/running_plan'
import { LocalCamerasUseCase } from '../../stored_on_phone/local_cameras_use_case'
import {
  combineDeviceWithSettings,
  findSettingImportProblem,
  type SettingImportProblem,
  type Settings,
} from '../settings'
import type { SettingsModel } from '../settings_model'
import { parseAndSanitizeDeviceSettings } from '../settings_validation'

export interface CameraSettingsModel {
  readonly camera: AppCameraModel
  readonly settings: SettingsModel
}

export interface CameraExcludedFromSettingCopy {
  readonly camera: AppCameraModel
  /**
   * A `SettingImportProblem` depends on the setting to be copied, while the other three reasons
   * depend on the camera alone.
   */
  readonly reason: SettingImportProblem | 'notAllowed' | 'noPlan' | 'unknownSettings'
}

export interface SettingCopyTargets {
  /** Cameras to which the source camera's value can be copied. */
  readonly matching: readonly CameraSettingsModel[]
  readonly excluded: readonly CameraExcludedFromSettingCopy[]
}

const isCamera = ({ model }: AppCameraModel) => deviceTypeOf(model) === 'camera'

/** Finds the cameras between which settings can be copied. */
export class MulticamUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new MulticamUseCase(get(CloudProvider), get(LocalCamerasUseCase), get(Gatekeeper)),
  )

  constructor(
    private readonly cloud: CloudProvider,
    private readonly devices: LocalCamerasUseCase,
    private readonly gatekeeper: Gatekeeper,
  ) {}

  canCopyFrom(camera: AppCameraModel): boolean {
    return this.gatekeeper.isOn('settingsTransfer') && hasRunningPlan(camera) && isCamera(camera)
  }

  /** The user's other cameras whose settings may be copied, in the order of the list. */
  getCopySources({ id }: AppCameraModel): readonly AppCameraModel[] {
    // While the list has no value yet, it counts as empty. The source is left out by its ID, so it
    // may be a different object than the one in the list.
    return (this.devices.cameras.records.value ?? []).filter(
      camera =>
        isCamera(camera) && camera.id !== id && hasPermission(camera, 'changeSettings') && hasRunningPlan(camera),
    )
  }

  /**
   * Loads the settings of the cameras that `getCopySources` returns. Leaves out cameras for which the server returns no
   * settings.
   */
  async getDeviceListSettings(camera: AppCameraModel, signal?: AbortSignal): Promise<readonly CameraSettingsModel[]> {
    const candidates = this.getCopySources(camera)
    if (candidates.length === 0) return []
    const settingsById = await this.cloud.send(getSettingsOfMultipleDevices(candidates.map(camera => camera.id)), {
      signal,
    })
    return candidates.flatMap(camera => {
      // A camera skipped here gets the reason 'unknownSettings' in `copyTargets`, if it still has
      // the permission and a plan by then.
      if (!settingsById.has(camera.id)) return []
      return [{ camera, settings: parseAndSanitizeDeviceSettings(camera, settingsById.get(camera.id)).settings }]
    })
  }

  /**
   * Returns the cameras to which a setting can be copied. For the user's other cameras, returns the reason why not.
   */
  copyTargets(
    setting: Settings,
    source: CameraSettingsModel,
    candidates: readonly CameraSettingsModel[],
  ): SettingCopyTargets {
    const device = combineDeviceWithSettings(source.camera, source.settings)
    const problemOf = ({ camera, settings }: CameraSettingsModel) =>
      findSettingImportProblem(setting, device, combineDeviceWithSettings(camera, settings))
    const reasonOf = (camera: AppCameraModel): CameraExcludedFromSettingCopy['reason'] | undefined => {
      // The order decides which reason is given: a camera with neither permission nor plan is
      // 'notAllowed'. Both checks have to come before the search in `candidates`, since
      // `getCopySources` omits such cameras and they would otherwise end up as 'unknownSettings'.
      if (!hasPermission(camera, 'changeSettings')) return 'notAllowed'
      if (!hasRunningPlan(camera)) return 'noPlan'
      const candidate = candidates.find(each => each.camera.id === camera.id)
      return candidate ? problemOf(candidate) : 'unknownSettings'
    }
    // Unlike `getCopySources`, this keeps cameras without permission or plan, because they need a
    // reason too.
    const others = (this.devices.cameras.records.value ?? []).filter(
      each => isCamera(each) && each.id !== source.camera.id,
    )
    return {
      matching: candidates.filter(candidate => problemOf(candidate) === undefined),
      excluded: others.flatMap(camera => {
        const reason = reasonOf(camera)
        // No reason means that the setting fits. With B fitting, C without a plan and D without
        // loaded settings, `matching` is [B] and `excluded` holds C as 'noPlan' and D as
        // 'unknownSettings'.
        return reason ? [{ camera, reason }] : []
      }),
    }
  }
}
