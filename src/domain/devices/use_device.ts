import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { LocalCamerasUseCase } from './local_cameras_use_case'

/** A device as the list has it now. Undefined until it is there. */
export function useDevice(id: string): AppCameraModel | undefined {
  const { cameras } = useInstance(LocalCamerasUseCase)
  return useValue(cameras.records, all => all?.find(camera => camera.id === id))
}

/** A device as it is now, not as it was when its page opened. */
export const usePresentDevice = (opened: AppCameraModel): AppCameraModel => useDevice(opened.id) ?? opened
