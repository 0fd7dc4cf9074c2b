import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

/** The current data of a device. Undefined until it has been loaded. */
export function useDeviceById(id: string): AppCameraModel | undefined {
  const { cameras } = useDependency(LocalCamerasUseCase)
  return useObservableValue(cameras.records, all => all?.find(camera => camera.id === id))
}

/** Returns the current data of a device. Until it is loaded, returns `opened`, the data that the page received. */
export const useUpToDateDevice = (opened: AppCameraModel): AppCameraModel => useDeviceById(opened.id) ?? opened
