import { CloudProvider } from '../../../cloud/cloud_provider'
import { setDevicesNotificationSettings } from '../../../cloud/operations/notifications'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import type { Get } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../../models/camera/camera_group_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'

/** A group as a switch: on when all its cameras are. */
export interface NotificationGroup {
  readonly id: number
  readonly name: string
  /** The ids of those that can notify. */
  readonly devices: readonly string[]
  readonly isOn: boolean
}

/** Feeders and weather stations tell nothing that is notified by device. */
export const notifyingDevices = (cameras: readonly AppCameraModel[]): readonly AppCameraModel[] =>
  cameras.filter(({ model }) => deviceTypeOf(model) === 'camera')

const isOn = ({ isDeviceNotificationEnabled }: AppCameraModel): boolean => isDeviceNotificationEnabled === true

/** Cameras that are in none come last, as a group of their own. */
export function toNotificationGroups(
  groups: readonly CameraGroupModel[],
  cameras: readonly AppCameraModel[],
  ungrouped: string,
): readonly NotificationGroup[] {
  if (groups.length === 0) return []
  const known = notifyingDevices(cameras)
  const toGroup = (id: number, name: string, members: readonly AppCameraModel[]): NotificationGroup => ({
    id,
    name,
    devices: members.map(camera => camera.id),
    isOn: members.length > 0 && members.every(isOn),
  })
  const rest = known.filter(({ id }) => !groups.some(({ devices }) => devices.includes(id)))
  return [
    ...groups.map(({ id, name, devices }) =>
      toGroup(
        id,
        name,
        known.filter(camera => devices.includes(camera.id)),
      ),
    ),
    ...(rest.length > 0 ? [toGroup(-1, ungrouped, rest)] : []),
  ]
}

/** Which cameras notify. What the cloud has taken shows at once; its own word of all devices follows. */
export class NotificationSettingsBloc {
  static readonly make = (get: Get) =>
    new NotificationSettingsBloc(get(CloudProvider), get(LocalCamerasUseCase), get(CamerasBloc))

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly local: Pick<LocalCamerasUseCase, 'cameras'>,
    private readonly cameras: Pick<CamerasBloc, 'refresh'>,
  ) {}

  /** Those that are so already aren't sent. */
  async setDevices(ids: readonly string[], isEnabled: boolean): Promise<void> {
    const all = notifyingDevices(this.local.cameras.records.value ?? [])
    const others = all.filter(camera => ids.includes(camera.id) && isOn(camera) !== isEnabled)
    try {
      if (others.length === 0) return
      await this.cloud.send(
        setDevicesNotificationSettings(others.map(({ cloudId }) => ({ deviceId: cloudId, isEnabled }))),
      )
      for (const { id } of others) this.local.cameras.change(id, () => ({ isDeviceNotificationEnabled: isEnabled }))
    } catch (error) {
      AppLogger.d(`Failed to switch notifications ${error}`)
      throw error
    } finally {
      void this.cameras.refresh('after')
    }
  }
}
