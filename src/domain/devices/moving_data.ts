import { isMediaTransferPending } from '../../models/camera/device_replacement'
import type { LocalCamerasUseCase } from './local_cameras_use_case'

/** Whether a device's photos are on their way to the one that takes its place, or others' to this one. */
export const isMovingData = ({ cameras }: Pick<LocalCamerasUseCase, 'cameras'>, device: string): boolean =>
  cameras.records.value?.some(
    ({ id, activeDeviceReplacement: replacement }) =>
      replacement !== undefined &&
      (id === device || replacement.oldDevicePhysicalId === device) &&
      isMediaTransferPending(replacement),
  ) ?? false
