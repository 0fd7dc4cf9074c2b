import {
  type CameraPlanModel,
  getPlanLiveViewSecondsLeft,
  hasLiveViewFeature,
} from '../../models/camera/camera_plan_model'
import { liveViewFeature } from '../../models/plans/basic_camera_plan_model'

const lowSeconds = 600

/** `resume`: live view was canceled, but is paid until the end of the billing period. */
export type LiveViewSubscriptionAction = 'add' | 'renew' | 'resume' | 'remove'

interface LiveViewStatusAndActions {
  /** Remaining live view time. Undefined if there is none to show. */
  readonly secondsLeft: number | undefined
  readonly isCanceled: boolean
  readonly actions: readonly LiveViewSubscriptionAction[]
}

/**
 * Returns a device's remaining live view minutes, and what its owner can do, such as buy more. Undefined if the plan
 * has no live view.
 */
export function getLiveViewStatusAndActions(
  plan: CameraPlanModel,
  canChange: boolean,
  now = Date.now(),
): LiveViewStatusAndActions | undefined {
  const isOffered = liveViewFeature(plan.basicPlan) !== undefined
  if (!isOffered && !plan.liveViewEnabled) return undefined
  const { status, expirationDate = 0 } = plan.cameraPlan ?? {}
  const left = getPlanLiveViewSecondsLeft(plan)
  const isRunning = plan.liveViewEnabled === true && (hasLiveViewFeature(plan) || !isOffered)
  const allowed = (...actions: LiveViewSubscriptionAction[]) => (canChange ? actions : [])
  if (isRunning) {
    const renewal = left <= lowSeconds ? allowed('renew') : []
    const removal = isOffered && left > 0 ? allowed('remove') : []
    return { secondsLeft: left, isCanceled: false, actions: [...renewal, ...removal] }
  }
  const hasPeriod = (plan.liveViewDuration ?? 0) > 0 && now < expirationDate
  if (hasPeriod && status === 'reactivation') {
    return { secondsLeft: undefined, isCanceled: false, actions: allowed('remove') }
  }
  // Canceled live view can only be resumed until it is switched off. After that, it has to be bought again.
  if (hasPeriod && plan.liveViewEnabled) return { secondsLeft: undefined, isCanceled: true, actions: allowed('resume') }
  return { secondsLeft: left > 0 ? left : undefined, isCanceled: false, actions: allowed('add') }
}
