import { CloudProvider } from '../../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { AppLogger } from '../../../diagnostics/app_logger'
import { EnablePhotoRequestsUseCase } from '../../../domain/devices/photo_or_video_requests/enable_photo_requests_use_case'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import { provideWhileSignedIn } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceInfoProperties } from '../../../models/camera/device_analytics'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { deviceCardActionTexts as texts } from './device_card_action_texts'

/** Asks the user to turn on photo and video requests for a camera. Live view needs them, too. */
export class EnablePhotoRequestsFlow {
  static readonly provided = provideWhileSignedIn(
    get =>
      new EnablePhotoRequestsFlow(
        get(CloudProvider),
        get(EnablePhotoRequestsUseCase),
        get(Feedback),
        get(AnalyticsUseCase),
      ),
  )

  constructor(
    private readonly cloud: Pick<CloudProvider, 'isDemoMode'>,
    private readonly quickConnect: EnablePhotoRequestsUseCase,
    private readonly feedback: Feedback,
    private readonly analytics: AnalyticsUseCase,
  ) {}

  /**
   * Offers to turn on requests for photos and videos. Turns them on if the user agrees. Never rejects. `onAgreed` is
   * called as soon as the user has agreed.
   */
  async offer(camera: AppCameraModel, onAgreed: () => void = () => {}): Promise<void> {
    const { name } = camera
    // Don't turn on photo requests in demo mode: the demo's cameras wouldn't take photos afterwards either.
    if (this.cloud.isDemoMode) return this.feedback.showMessage(commonTexts.notSupportedInDemoModeError)
    const question = { title: texts.quickConnectTitle, message: texts.quickConnectMessage, action: texts.turnOn }
    if (!(await this.feedback.dialog(ConfirmationDialog, question))) return
    this.feedback.clearMessage()
    onAgreed()
    try {
      await this.quickConnect.turnOn(camera)
      this.analytics.track('QuickConnect', deviceInfoProperties(camera))
      this.feedback.showMessage(texts.onDemandSuccessful(name), { type: 'successful' })
    } catch (error) {
      AppLogger.w(`Failed to turn on quick connect: ${error}`)
      this.feedback.showFailure(error, texts.quickConnectFailed(name))
    }
  }
}
