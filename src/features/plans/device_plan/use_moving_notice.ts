import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { isMovingData } from '../../../domain/devices/moving_data'
import { Feedback } from '../../../kernel/feedback'
import { useInstance } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { NoticeDialog } from '../../../widgets/frames/question_dialog'
import { plansTexts as texts } from '../plans_texts'

/** While photos move from one device to another, neither is removed nor begun anew. Says whether it told the user so. */
export function useMovingNotice({ id }: AppCameraModel): () => Promise<boolean> {
  const cameras = useInstance(LocalCamerasUseCase)
  const feedback = useInstance(Feedback)
  return async () => {
    if (!isMovingData(cameras, id)) return false
    await feedback.dialog(NoticeDialog, texts.dataIsMoving)
    return true
  }
}
