/*
 * Turns the state of a device's plan into one needed action, and shows a button for it.
 * `planNeedOf` makes the decision, and both `hasPlanProblem` and the button use it, so they agree
 * on whether there is a problem. The button then derives its label, analytics event and target
 * page from that action.
 */
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useFeatureFlag } from '../../diagnostics/feature_flags/use_feature_flag'
import { useDependency, useRouter } from '../../kernel/page_context'
import { preloadPage } from '../../kernel/route'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { isDeviceActivated } from '../../models/camera/activation_state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasPermission } from '../../models/camera/device_access_rights'
import { deviceKindName } from '../../models/camera/device_kind'
import { Button } from '../../widgets/touch/button'
import { planButtonTexts as texts } from './plan_button_texts'
import { getPlanRenewalAction } from './plan_renewal_action'
import { openPlanChangePage } from './plans_api'
import { cameraPlanInfoRoute, planChangeRoute } from './plans_routes'

const isUnpaid = ({ subscription }: AppCameraModel) => subscription?.subscriptionStatus === 'activeNotPaid'

type PlanNeed = keyof typeof texts.planActions

/**
 * What the user has to do about a device's plan, such as paying or renewing it. Undefined if there is nothing to do.
 */
function planNeedOf(camera: AppCameraModel): PlanNeed | undefined {
  if (!camera.isPlanKnown || !isDeviceActivated(camera) || !hasPermission(camera, 'changeSubscription'))
    return undefined
  // Suspended and missing plans both count as no subscription here. Only the status 'reactivation'
  // tells them apart.
  if (!camera.hasSubscription) {
    return camera.subscription?.subscriptionStatus === 'reactivation' ? 'reactivateSuspended' : 'subscribe'
  }
  // Comes before the renewal check: a plan that is both unpaid and about to pause yields 'pay'.
  if (isUnpaid(camera)) return 'pay'
  // This can also yield 'upgrade', for a plan that isn't sold anymore, even if its limit isn't
  // reached.
  if (camera.canBeReactivated) return getPlanRenewalAction(camera.subscriptionName)
  return camera.isLimitReached ? 'upgrade' : undefined
}

export const hasPlanProblem = (camera: AppCameraModel): boolean => planNeedOf(camera) !== undefined

/** Button on the card of a device whose plan is missing, unpaid, ending or used up. */
export function FixPlanProblemButton({ camera }: { readonly camera: AppCameraModel }) {
  const router = useRouter()
  const analytics = useDependency(AnalyticsUseCase)
  const hasNewOnboarding = useFeatureFlag('newOnboardingFlow')
  const action = planNeedOf(camera)
  // Must stay below the hooks: React needs the same hook calls in each render, while the action
  // can come and go.
  if (!action) return null
  // 'upgrade' has two causes. With `canBeReactivated` it means a plan that can't be renewed, so
  // the label is "Change the plan" instead of "Get a larger plan".
  const mustChangePlan = camera.canBeReactivated && action === 'upgrade'
  const label = mustChangePlan ? texts.changePlan : texts.planActions[action]
  const open = () => {
    if (action === 'pay') {
      void router.push(cameraPlanInfoRoute, { camera })
      return
    }
    const device = { 'IMEI Number': camera.imei, 'Device Type': deviceKindName(camera.model) }
    if (action === 'upgrade') analytics.track('Upgrade Plan', { ...device, Source: 'Device Card' })
    else if (!camera.isLimitReached || camera.canBeReactivated) {
      // If the flag is off, spreading `false` adds no property.
      analytics.track('Subscribe to Plan', { ...(hasNewOnboarding && { 'Onboarding Type': 'New Device' }), ...device })
    }
    void openPlanChangePage(router, { camera, action })
  }
  return (
    <Button
      look="outlined"
      onPointerDown={() => preloadPage(action === 'pay' ? cameraPlanInfoRoute : planChangeRoute)}
      onClick={open}
      {...getTestIdAttributes('deviceList_plan', { value: camera.name })}
      aria-label={texts.planActionOf(label, camera.name)}
    >
      {label}
    </Button>
  )
}
