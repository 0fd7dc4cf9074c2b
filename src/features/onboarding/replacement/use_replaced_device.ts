import { useAsyncData } from '../../../cloud/use_async_data'
import { CamerasUseCase } from '../../../domain/devices/cameras_use_case'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { useDependency } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'

/**
 * Returns the old device of a replacement. The list of devices may no longer contain it: the server suspends it when
 * its plan has moved. Undefined while it's loading.
 */
export function useReplacedDevice(id: string | undefined): AppCameraModel | undefined {
  const { cameras } = useDependency(LocalCamerasUseCase)
  const devices = useDependency(CamerasUseCase)
  const [{ data }] = useAsyncData(async signal => (id ? devices.find(id, signal) : undefined), {
    initial: id ? cameras.find(id) : undefined,
    freshForMs: Number.POSITIVE_INFINITY,
  })
  return data
}
