/*
 * Registers how the device list's objects are built, from the stores on top of KeyValueStore
 * through the use cases up to CamerasBloc. Each factory asks `get` for its parts and hands them to
 * a constructor, so the classes themselves needn't know the scope.
 */
import { CloudProvider } from '../../cloud/cloud_provider'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import type { Scope } from '../../kernel/scope'
import { ChannelProvider } from '../../platform/channel_provider'
import { CameraStatusModelDbProvider } from '../../storage/camera_status_db_provider'
import { CamerasDbProvider } from '../../storage/cameras_db_provider'
import { GroupsDbProvider } from '../../storage/groups_db_provider'
import { KeyValueStore } from '../../storage/key_value_store'
import { CamerasBloc } from './cameras_bloc'
import { CamerasUseCase } from './cameras_use_case'
import { ClosedGroups } from './closed_groups'
import { DeviceStatusesUseCase } from './device_statuses_use_case'
import { LocalCamerasUseCase } from './local_cameras_use_case'

/** For the signed-in app: there is one list of devices, whoever shows it. */
export function bindCameras(scope: Scope): void {
  // CloudProvider, Gatekeeper, ChannelProvider and KeyValueStore are asked for but not bound in
  // this chain, so the scope must be able to supply them from elsewhere. Arguments go by position:
  // whoever reorders a constructor's parameters has to reorder them here as well.
  scope
    .bind(CamerasDbProvider, get => new CamerasDbProvider(get(KeyValueStore)))
    .bind(GroupsDbProvider, get => new GroupsDbProvider(get(KeyValueStore)))
    .bind(CameraStatusModelDbProvider, get => new CameraStatusModelDbProvider(get(KeyValueStore)))
    .bind(ClosedGroups, get => new ClosedGroups(get(KeyValueStore)))
    .bind(LocalCamerasUseCase, get => new LocalCamerasUseCase(get(CamerasDbProvider), get(GroupsDbProvider)))
    .bind(DeviceStatusesUseCase, get => new DeviceStatusesUseCase(get(CloudProvider), get(CameraStatusModelDbProvider)))
    .bind(
      CamerasUseCase,
      get =>
        new CamerasUseCase(get(CloudProvider), get(LocalCamerasUseCase), get(DeviceStatusesUseCase), get(Gatekeeper)),
    )
    .bind(
      CamerasBloc,
      get =>
        new CamerasBloc(
          get(CloudProvider),
          get(CamerasUseCase),
          get(LocalCamerasUseCase),
          get(ClosedGroups),
          get(ChannelProvider),
        ),
    )
}
