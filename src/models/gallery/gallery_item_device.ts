import * as z from 'zod/mini'
import type { AppCameraModel } from '../camera/app_camera_model'
import { CameraModel } from '../camera/camera_model'

/** The camera of a gallery item. A subset of `CameraModel`. */
export const Device = z.pick(CameraModel, {
  name: true,
  physicalDeviceIdentifier: true,
  deviceType: true,
  ownerUser: true,
  lifecycleState: true,
  isForeign: true,
  accessRights: true,
})
export type Device = z.infer<typeof Device>

/**
 * Returns the data of a camera that the gallery needs. The server's lists of photos and videos only contain the
 * camera's ID, so the app adds this data itself.
 */
export function convertCameraToGalleryDevice(camera: AppCameraModel): Device {
  return {
    name: camera.name,
    physicalDeviceIdentifier: camera.id,
    deviceType: {
      category: camera.modelName ?? '',
      deviceTypeName: camera.typeName ?? '',
      isAllInOneSim: camera.isAio,
      model: camera.model === 'other' ? undefined : String(camera.model),
    },
    ownerUser: { email: camera.ownerEmail, name: camera.ownerName, userId: camera.ownerUserId },
    lifecycleState: camera.activationState,
    isForeign: camera.isForeign,
    accessRights: camera.myAccessRights,
  }
}
