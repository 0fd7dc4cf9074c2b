import type { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import type { Feedback } from '../../../kernel/feedback'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { mapObjectTexts as texts } from './objects_texts'

/** Explains what the user needs for markers, drawings and the wind: a plan, or a camera of their own. */
export async function showPlanOrCameraNeededDialog(
  cameras: readonly AppCameraModel[],
  { feedback, analytics }: { readonly feedback: Feedback; readonly analytics: Pick<AnalyticsUseCase, 'track'> },
): Promise<void> {
  const hasOwn = cameras.some(({ model, isForeign }) => deviceTypeOf(model) === 'camera' && !isForeign)
  await feedback.dialog(NoticeDialog, hasOwn ? texts.noPlan : texts.noCamera)
  if (hasOwn) analytics.track('Map_Add Marker_Ok')
}
