import { setDevicesNotificationSettings } from '../../../cloud/api_calls/notifications'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { provideWhileSignedIn } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../../models/camera/camera_group_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'

/** A group of cameras with one switch, which is on if all of them have notifications. */
export interface NotificationCameraGroup {
  readonly id: number
  readonly name: string
  /** IDs of the group's cameras, without its feeders and weather stations. */
  readonly devices: readonly string[]
  readonly isOn: boolean
}

/** Only cameras have a notification setting of their own; feeders and weather stations don't. */
export const getTrailCameras = (cameras: readonly AppCameraModel[]): readonly AppCameraModel[] =>
  cameras.filter(({ model }) => deviceTypeOf(model) === 'camera')

const isOn = ({ isDeviceNotificationEnabled }: AppCameraModel): boolean => isDeviceNotificationEnabled === true

/** Returns the camera groups, each with one switch. Cameras without a group come last, in a group of their own. */
export function groupCamerasForNotificationSettings(
  groups: readonly CameraGroupModel[],
  cameras: readonly AppCameraModel[],
  ungrouped: string,
): readonly NotificationCameraGroup[] {
  if (groups.length === 0) return []
  const shownCameras = getTrailCameras(cameras)
  const toGroup = (id: number, name: string, members: readonly AppCameraModel[]): NotificationCameraGroup => ({
    id,
    name,
    devices: members.map(camera => camera.id),
    isOn: members.length > 0 && members.every(isOn),
  })
  const rest = shownCameras.filter(({ id }) => !groups.some(({ devices }) => devices.includes(id)))
  return [
    ...groups.map(({ id, name, devices }) =>
      toGroup(
        id,
        name,
        shownCameras.filter(camera => devices.includes(camera.id)),
      ),
    ),
    ...(rest.length > 0 ? [toGroup(-1, ungrouped, rest)] : []),
  ]
}

/**
 * Turns notifications on or off for cameras. The switches change immediately, and back if the request fails.
 * Afterwards, all devices are reloaded.
 */
export class NotificationSettingsBloc {
  static readonly provided = provideWhileSignedIn(
    get => new NotificationSettingsBloc(get(CloudProvider), get(LocalCamerasUseCase), get(CamerasBloc)),
  )

  /** The latest change. The next one waits for it, so that they reach the server in the right order. */
  #lastChange: Promise<void> = Promise.resolve()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly local: Pick<LocalCamerasUseCase, 'cameras'>,
    private readonly cameras: Pick<CamerasBloc, 'refresh'>,
  ) {}

  /** Turns notifications on or off for these devices. The request only contains devices whose setting changes. */
  async setDevices(ids: readonly string[], isEnabled: boolean): Promise<void> {
    const all = getTrailCameras(this.local.cameras.records.value ?? [])
    const changed = all.filter(camera => ids.includes(camera.id) && isOn(camera) !== isEnabled)
    const changedIds = changed.map(({ id }) => id)
    const show = (isDeviceNotificationEnabled: boolean) =>
      this.local.cameras.changeAll(changedIds, () => ({ isDeviceNotificationEnabled }))
    try {
      if (changed.length === 0) return
      show(isEnabled)
      const settings = changed.map(({ cloudId }) => ({ deviceId: cloudId, isEnabled }))
      this.#lastChange = this.#lastChange
        .catch(() => {})
        .then(() => this.cloud.send(setDevicesNotificationSettings(settings)))
      await this.#lastChange
    } catch (error) {
      show(!isEnabled)
      AppLogger.d(`Failed to switch notifications ${error}`)
      throw error
    } finally {
      void this.cameras.refresh('after')
    }
  }
}
