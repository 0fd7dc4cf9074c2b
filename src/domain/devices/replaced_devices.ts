import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { isMediaTransferPending, isPlanMovedToNewDevice } from '../../models/camera/device_replacement'
import type { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

type Devices = Pick<LocalCamerasUseCase, 'cameras'>

/** Whether a replacement is still moving photos or other data from this device to a new one. */
export const hasPhotosBeingMovedAway = ({ cameras }: Devices, device: string): boolean =>
  cameras.records.value?.some(
    ({ activeDeviceReplacement: replacement }) =>
      replacement?.oldDevicePhysicalId === device && isMediaTransferPending(replacement),
  ) ?? false

/** Whether a replacement is still moving photos or other data to or from this device. */
export function hasPhotosBeingMoved(devices: Devices, device: string): boolean {
  const replacement = devices.cameras.find(device)?.activeDeviceReplacement
  return (replacement && isMediaTransferPending(replacement)) || hasPhotosBeingMovedAway(devices, device)
}

/** Returns the new device to which this device's plan has moved. Undefined if this device has a plan. */
export const findReplacementDevice = (
  devices: readonly AppCameraModel[] | undefined,
  { id, hasSubscription }: Pick<AppCameraModel, 'id' | 'hasSubscription'>,
): AppCameraModel | undefined =>
  hasSubscription
    ? undefined
    : devices?.find(
        ({ activeDeviceReplacement: replacement }) =>
          replacement?.oldDevicePhysicalId === id && isPlanMovedToNewDevice(replacement),
      )
