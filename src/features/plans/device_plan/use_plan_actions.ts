import { Feedback } from '../../../kernel/feedback'
import { useDependency, useRouter } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { PlanAnalytics } from '../analytics/plan_analytics'
import {
  availablePlansRoute,
  cameraPlanInfoRoute,
  deviceRemovalFromAccountRoute,
  planPauseRoute,
  promoCodeFlowRoute,
} from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { useWarnIfPhotosBeingMoved } from './use_warn_if_photos_being_moved'

const runningStatuses: readonly unknown[] = ['active', 'trialPeriod', 'downgradingActive']
const pausableStatuses: readonly unknown[] = [...runningStatuses, 'expiringActive', 'reactivation']

/** Actions for a device's plan besides changing it: pause, remove the device, redeem a promo code. */
export function usePlanActions(camera: AppCameraModel, plan: CameraPlanModel | undefined) {
  const router = useRouter()
  const analytics = useDependency(PlanAnalytics)
  const feedback = useDependency(Feedback)
  const showMovingNotice = useWarnIfPhotosBeingMoved(camera)
  const status = plan?.cameraPlan?.status
  const isRunning = runningStatuses.includes(status)
  return {
    isRunning,
    isOnTrial: status === 'trialPeriod',
    isPaused: status === 'reactivation',
    canPause: pausableStatuses.includes(status),
    /**
     * Opens the page where the user pauses the plan or changes its pause. Resolves to whether the user saved a pause.
     */
    pause: async (): Promise<boolean> => {
      if (!plan) return false
      analytics.track(isRunning ? 'Device_Suspend' : 'Device_Change Suspend Schedule', camera)
      if (isRunning) analytics.trackForPush('event_camera_suspend')
      return (await router.push(planPauseRoute, { camera, plan })) === 'paused'
    },
    /** Removes the device, then closes the pages about its plan. */
    remove: async (): Promise<void> => {
      if (await showMovingNotice()) return
      analytics.track('Device_Remove', camera, { 'Device Model Name': camera.name })
      analytics.trackForPush('event_camera_remove')
      if ((await router.push(deviceRemovalFromAccountRoute, { camera })) !== 'removed') return
      router.popUntil(path => path !== availablePlansRoute.path && path !== cameraPlanInfoRoute.path)
      feedback.showMessage(texts.removed(camera.name), { type: 'successful' })
    },
    redeem: (): void => {
      if (!plan) return
      analytics.trackOnPlan('Profile_Plan_Device_Redeem Promo Code', camera)
      void router.push(promoCodeFlowRoute, { camera, plan })
    },
  }
}

export type PlanActions = ReturnType<typeof usePlanActions>
