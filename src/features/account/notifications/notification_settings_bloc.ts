import { BehaviorSubject } from 'rxjs'
import { setDevicesNotificationSettings } from '../../../cloud/api_calls/notifications'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { provideWhileSignedIn } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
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

interface NotificationChange {
  readonly isEnabled: boolean
}

/** Turns notifications on or off for cameras. Afterwards, all devices are reloaded. */
export class NotificationSettingsBloc {
  static readonly provided = provideWhileSignedIn(
    get => new NotificationSettingsBloc(get(CloudProvider), get(LocalCamerasUseCase), get(CamerasBloc)),
  )

  readonly #pendingChanges = new BehaviorSubject<ReadonlyMap<string, NotificationChange>>(new Map())
  /** The latest change. The next one waits for it, so that they reach the server in the right order. */
  #lastChange: Promise<void> = Promise.resolve()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly devices: Pick<LocalCamerasUseCase, 'cameras'>,
    private readonly cameras: Pick<CamerasBloc, 'request'>,
  ) {}

  /**
   * The changes that are being sent, by device ID. They aren't in the list of cameras yet, since reloading that list
   * would undo them for a moment.
   */
  get pendingChanges(): ObservableValue<ReadonlyMap<string, NotificationChange>> {
    return this.#pendingChanges
  }

  applyPendingChanges(cameras: readonly AppCameraModel[]): readonly AppCameraModel[] {
    return cameras.map(camera => {
      const change = this.#pendingChanges.value.get(camera.id)
      return change ? { ...camera, isDeviceNotificationEnabled: change.isEnabled } : camera
    })
  }

  /** Turns notifications on or off for these devices. The request only contains devices whose setting changes. */
  async setDevices(ids: readonly string[], isEnabled: boolean): Promise<void> {
    const all = this.applyPendingChanges(getTrailCameras(this.devices.cameras.records.value ?? []))
    const changed = all.filter(camera => ids.includes(camera.id) && isOn(camera) !== isEnabled)
    if (changed.length === 0) return void this.cameras.request.reload()
    const change: NotificationChange = { isEnabled }
    this.#pendingChanges.next(
      new Map([...this.#pendingChanges.value, ...changed.map(({ id }) => [id, change] as const)]),
    )
    try {
      const settings = changed.map(({ cloudId }) => ({ deviceId: cloudId, isEnabled }))
      this.#lastChange = this.#lastChange
        .catch(() => {})
        .then(() => this.cloud.send(setDevicesNotificationSettings(settings)))
      await this.#lastChange
      const changedIds = changed.map(({ id }) => id)
      this.devices.cameras.changeAll(changedIds, () => ({ isDeviceNotificationEnabled: isEnabled }))
    } catch (error) {
      AppLogger.d(`Failed to switch notifications ${error}`)
      throw error
    } finally {
      // The user may have changed some of these devices again in the meantime.
      this.#pendingChanges.next(new Map([...this.#pendingChanges.value].filter(([, each]) => each !== change)))
      void this.cameras.request.reload()
    }
  }
}
