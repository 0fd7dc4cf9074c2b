/*
 * Keeps device records in the `camerasBox` box under their IDs. The ordered base class gets the
 * box and the model from the constructor, and `cameraToStore` turns a record into what is stored.
 */
import { homeScoped } from '../../kernel/scope'
import { AppCameraModel, cameraToStore } from '../../models/camera/app_camera_model'
import { OrderedDbProvider } from '../../storage/db_provider'
import { KeyValueStore } from '../../storage/key_value_store'
import { camerasBox } from './device_boxes'

/** The user's cached devices, in the order of the list. */
export class CamerasDbProvider extends OrderedDbProvider<AppCameraModel> {
  static readonly provided = homeScoped(get => new CamerasDbProvider(get(KeyValueStore)))

  constructor(store: KeyValueStore) {
    super(store, camerasBox, AppCameraModel)
  }

  readonly keyOf = (camera: AppCameraModel) => camera.id
  protected readonly toJson = cameraToStore
}
