import { KeyValueStore } from '../../storage/key_value_store'
import { CamerasDbProvider } from './cameras_db_provider'
import { GroupsDbProvider } from './groups_db_provider'
import { LocalCamerasUseCase } from './local_cameras_use_case'

/** For tests: the phone's list of devices, as kept in a store. */
export const localCamerasIn = (boxes = new KeyValueStore()) =>
  new LocalCamerasUseCase(new CamerasDbProvider(boxes), new GroupsDbProvider(boxes))
