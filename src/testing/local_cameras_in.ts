import { CamerasDbProvider } from '../domain/devices/cameras_db_provider'
import { GroupsDbProvider } from '../domain/devices/groups_db_provider'
import { LocalCamerasUseCase } from '../domain/devices/local_cameras_use_case'
import { KeyValueStore } from '../storage/key_value_store'

/** For tests: the phone's list of devices, as kept in a store. */
export const localCamerasIn = (boxes = new KeyValueStore()) =>
  new LocalCamerasUseCase(new CamerasDbProvider(boxes), new GroupsDbProvider(boxes))
