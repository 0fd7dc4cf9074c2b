import { hasPhotosBeingMoved } from '../../../domain/devices/replaced_devices'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { plansTexts as texts } from '../plans_texts'

/**
 * Returns a function that shows a notice if photos are being moved to or from the device. Until all photos are moved,
 * the device can't be removed or activated again. The function resolves to whether the notice was shown.
 */
export function useWarnIfPhotosBeingMoved({ id }: AppCameraModel): () => Promise<boolean> {
  const cameras = useDependency(LocalCamerasUseCase)
  const feedback = useDependency(Feedback)
  return async () => {
    if (!hasPhotosBeingMoved(cameras, id)) return false
    await feedback.dialog(NoticeDialog, texts.dataIsMoving)
    return true
  }
}
