import { useDependency } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { LocalCamerasUseCase } from './local_cameras_use_case'

/** The current record of a device. Undefined until it has been loaded. */
export function useDevice(id: string): AppCameraModel | undefined {
  const { cameras } = useDependency(LocalCamerasUseCase)
  return useValue(cameras.records, all => all?.find(camera => camera.id === id))
}

/** The current record of a device. Until it's loaded, returns `opened`, the record with which the page was opened. */
export const useLatestDeviceRecord = (opened: AppCameraModel): AppCameraModel => useDevice(opened.id) ?? opened
