/*
 * Builds the use case for locally stored cameras on a camera and a group provider that share one
 * key-value store, which a test can pass in.
 */
import { CamerasDbProvider } from '../domain/devices/stored_on_phone/cameras_db_provider'
import { GroupsDbProvider } from '../domain/devices/stored_on_phone/groups_db_provider'
import { LocalCamerasUseCase } from '../domain/devices/stored_on_phone/local_cameras_use_case'
import { KeyValueStore } from '../storage/key_value_store'

export const createLocalCamerasUseCaseForTests = (keyValueStore = new KeyValueStore('test')) =>
  new LocalCamerasUseCase(new CamerasDbProvider(keyValueStore), new GroupsDbProvider(keyValueStore))
