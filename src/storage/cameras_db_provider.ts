import { AppCameraModel, cameraToStore } from '../models/camera/app_camera_model'
import { OrderedDbProvider } from './db_provider'
import { camerasBox, type KeyValueStore } from './key_value_store'

/** The user's devices as they were last seen, in the order of the list. */
export class CamerasDbProvider extends OrderedDbProvider<AppCameraModel> {
  constructor(store: KeyValueStore) {
    super(store, camerasBox, AppCameraModel)
  }

  getCameras(): Promise<AppCameraModel[]> {
    return this.getAll()
  }

  saveCameras(cameras: readonly AppCameraModel[]): Promise<boolean> {
    return this.replaceAll(cameras)
  }

  saveCamera(camera: AppCameraModel): Promise<boolean> {
    return this.save(camera)
  }

  protected readonly keyOf = (camera: AppCameraModel) => camera.id
  protected readonly toJson = cameraToStore
}
