import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasPlanMoved, isMediaTransferPending } from '../../models/camera/device_replacement'
import type { LocalCamerasUseCase } from './local_cameras_use_case'

/** Whether a device's photos are on their way to the one that takes its place, or others' to this one. */
export const isMovingData = ({ cameras }: Pick<LocalCamerasUseCase, 'cameras'>, device: string): boolean =>
  cameras.records.value?.some(
    ({ id, activeDeviceReplacement: replacement }) =>
      replacement !== undefined &&
      (id === device || replacement.oldDevicePhysicalId === device) &&
      isMediaTransferPending(replacement),
  ) ?? false

/** The device that has a plan in place of this one, as far as it still tells of that. */
export const successorOf = (
  devices: readonly AppCameraModel[] | undefined,
  { id, hasSubscription }: Pick<AppCameraModel, 'id' | 'hasSubscription'>,
): AppCameraModel | undefined =>
  hasSubscription
    ? undefined
    : devices?.find(({ activeDeviceReplacement: known }) => known?.oldDevicePhysicalId === id && hasPlanMoved(known))
