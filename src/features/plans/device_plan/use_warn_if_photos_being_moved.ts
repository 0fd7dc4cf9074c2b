import { hasPhotosBeingMoved } from '../../../domain/devices/replaced_devices'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { plansTexts as texts } from '../plans_texts'

/**
 * Returns a function that shows a notice if photos are being moved to or from the device, since some actions have to
 * wait until all photos are moved. The function resolves to whether the notice was shown. Pass
 * `hasPhotosBeingMovedAway` for actions that only have to wait for photos that leave the device.
 */
export function useWarnIfPhotosBeingMoved(
  { id }: AppCameraModel,
  isMoving: typeof hasPhotosBeingMoved = hasPhotosBeingMoved,
): () => Promise<boolean> {
  const cameras = useDependency(LocalCamerasUseCase)
  const feedback = useDependency(Feedback)
  return async () => {
    if (!isMoving(cameras, id)) return false
    await feedback.dialog(NoticeDialog, texts.dataIsMoving)
    return true
  }
}
