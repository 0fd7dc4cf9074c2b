import { useEffect, useRef } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { EnablePhotoRequestsUseCase } from '../../../domain/devices/photo_or_video_requests/enable_photo_requests_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useRouter } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceInfoProperties } from '../../../models/camera/device_analytics'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { type FeederConnectionPurpose, feederConnectionProgressRoute } from '../feeders_routes'
import { feederCalibrationTexts } from './calibration_texts'

const texts = feederCalibrationTexts.sync

/**
 * Makes sure that a feeder accepts requests from the page. If the feeder's settings prevent this, offers to turn on
 * "quick connect" and waits until that is active. Closes the page if the user declines or stops waiting, or if quick
 * connect can't be turned on.
 */
export function useEnsureFeederConnection(
  feeder: AppCameraModel,
  purpose: FeederConnectionPurpose,
  close: () => void,
): void {
  const feedback = useDependency(Feedback)
  const router = useRouter()
  const quickConnect = useDependency(EnablePhotoRequestsUseCase)
  const analytics = useDependency(AnalyticsUseCase)
  const hasAsked = useRef(false)
  useEffect(() => {
    const { name, onDemandState } = feeder
    if (hasAsked.current || (onDemandState !== 'off' && onDemandState !== 'onDemandPending')) return
    hasAsked.current = true
    const turnOn = async (): Promise<boolean> => {
      if (onDemandState === 'onDemandPending') return true
      const question = { title: texts.question, message: texts.message(name), action: texts.action }
      if (!(await feedback.dialog(ConfirmationDialog, question))) return false
      const messages = { done: texts.waiting(name), failed: texts.failed(name) }
      if (!(await feedback.change(quickConnect.turnOn(feeder), messages))) return false
      analytics.track('QuickConnect', deviceInfoProperties(feeder))
      return true
    }
    void turnOn().then(async isOn => {
      if (!isOn || !(await router.push(feederConnectionProgressRoute, { camera: feeder, purpose }))) close()
    })
  }, [feeder, purpose, feedback, router, quickConnect, analytics, close])
}
