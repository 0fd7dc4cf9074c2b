import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { marked } from '../../../kernel/labels'
import { useInstance, useRouter } from '../../../kernel/page_context'
import { hasPermission } from '../../../models/camera/access_rights'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { Button } from '../../../widgets/touch/button'
import { type CameraPlanActions, cameraPlanActionsRoute } from '../../plans/plans_routes'
import { cardActionsTexts as texts } from './card_actions_texts'
import { deviceAnalyticsProperties } from './device_analytics_properties'

/** It isn't sold any more: who wants to keep it gets the one that has taken its place. */
const formerPlan = 'Mossle Unlimited'

type PlanNeed = Extract<CameraPlanActions, 'subscribe' | 'reactivateSuspended' | 'renew' | 'upgrade'>

/** What a device's plan needs so that the device goes on sending. */
function planNeedOf(camera: AppCameraModel): PlanNeed | undefined {
  if (!camera.isPlanKnown || !hasPermission(camera, 'changeSubscription')) return undefined
  if (!camera.hasSubscription) {
    return camera.subscription?.subscriptionStatus === 'reactivation' ? 'reactivateSuspended' : 'subscribe'
  }
  if (camera.canBeReactivated) return camera.subscriptionName === formerPlan ? 'upgrade' : 'renew'
  return camera.isLimitReached ? 'upgrade' : undefined
}

export const needsPlan = (camera: AppCameraModel): boolean => planNeedOf(camera) !== undefined

/** From a device that has no plan, or not enough of it, to the page that changes that. */
export function PlanButton({ camera }: { readonly camera: AppCameraModel }) {
  const router = useRouter()
  const analytics = useInstance(AnalyticsUseCase)
  const action = planNeedOf(camera)
  if (!action) return null
  const open = () => {
    analytics.track('Subscribe to Plan', deviceAnalyticsProperties(camera))
    void router.push(cameraPlanActionsRoute, { camera, action })
  }
  return (
    <Button
      look="outlined"
      onPointerDown={() => void cameraPlanActionsRoute.load().catch(() => {})}
      onClick={open}
      {...marked('deviceList_plan', { value: camera.name })}
    >
      {texts.planActions[action]}
    </Button>
  )
}
