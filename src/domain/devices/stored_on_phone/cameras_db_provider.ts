import { provideWhileSignedIn } from '../../../kernel/scope'
import { AppCameraModel, getCameraFieldsToStore } from '../../../models/camera/app_camera_model'
import { OrderedListDbProvider } from '../../../storage/db_provider'
import { KeyValueStore } from '../../../storage/key_value_store'
import { camerasTableName } from './device_table_names'

/** The user's cached devices, in the order of the list. */
export class CamerasDbProvider extends OrderedListDbProvider<AppCameraModel> {
  static readonly provided = provideWhileSignedIn(get => new CamerasDbProvider(get(KeyValueStore)))

  constructor(keyValueStore: KeyValueStore) {
    super(keyValueStore, camerasTableName, AppCameraModel)
  }

  readonly keyOf = (camera: AppCameraModel) => camera.id
  protected readonly toJson = getCameraFieldsToStore
}
