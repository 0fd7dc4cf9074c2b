import { useEffect, useRef } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { QuickConnectUseCase } from '../../../domain/devices/quick_connect_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useRouter } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceInfoProperties } from '../../../models/camera/device_analytics'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { type FeederPurpose, feederSyncRoute } from '../feeders_routes'
import { calibrationTexts } from './calibration_texts'

const texts = calibrationTexts.sync

/**
 * For a page that asks something of its feeder, which may be set to take no requests: offers to change that and waits for
 * it. The page closes when the feeder isn't ready by then.
 */
export function useReadyFeeder(feeder: AppCameraModel, purpose: FeederPurpose, close: () => void): void {
  const feedback = useInstance(Feedback)
  const router = useRouter()
  const quickConnect = useInstance(QuickConnectUseCase)
  const analytics = useInstance(AnalyticsUseCase)
  const isAsked = useRef(false)
  useEffect(() => {
    const { name, onDemandState } = feeder
    if (isAsked.current || (onDemandState !== 'off' && onDemandState !== 'onDemandPending')) return
    isAsked.current = true
    const turnOn = async (): Promise<boolean> => {
      if (onDemandState === 'onDemandPending') return true
      const question = { title: texts.question, message: texts.message(name), action: texts.action }
      if (!(await feedback.dialog(QuestionDialog, question))) return false
      const words = { done: texts.waiting(name), failed: texts.failed(name) }
      if (!(await feedback.change(quickConnect.turnOn(feeder), words))) return false
      analytics.track('QuickConnect', deviceInfoProperties(feeder))
      return true
    }
    void turnOn().then(async isOn => {
      if (!isOn || !(await router.push(feederSyncRoute, { camera: feeder, purpose }))) close()
    })
  }, [feeder, purpose, feedback, router, quickConnect, analytics, close])
}
