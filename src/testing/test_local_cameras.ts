import { CamerasDbProvider } from '../domain/devices/cameras_db_provider'
import { GroupsDbProvider } from '../domain/devices/groups_db_provider'
import { LocalCamerasUseCase } from '../domain/devices/local_cameras_use_case'
import { KeyValueStore } from '../storage/key_value_store'

/** The phone's cached list of devices, for tests. */
export const createTestLocalCamerasUseCase = (boxes = new KeyValueStore()) =>
  new LocalCamerasUseCase(new CamerasDbProvider(boxes), new GroupsDbProvider(boxes))
