import { type CameraPlanModel, hasLiveViewFeature, liveViewSecondsLeftOf } from '../../models/camera/camera_plan_model'
import { liveViewFeature } from '../../models/plans/basic_plan_model'

const lowSeconds = 600

/** `resume`: it was given up, but is paid for until the plan's period ends. */
export type LiveViewAction = 'add' | 'renew' | 'resume' | 'remove'

interface LiveViewOffer {
  /** Without it there are no minutes to tell of. */
  readonly secondsLeft: number | undefined
  readonly isGivenUp: boolean
  readonly actions: readonly LiveViewAction[]
}

/** How a device stands with live view, and what its owner can do about it. Undefined where the plan has none. */
export function liveViewOffer(plan: CameraPlanModel, canChange: boolean, now = Date.now()): LiveViewOffer | undefined {
  const isOffered = liveViewFeature(plan.basicPlan) !== undefined
  if (!isOffered && !plan.liveViewEnabled) return undefined
  const { status, expirationDate = 0 } = plan.cameraPlan ?? {}
  const left = liveViewSecondsLeftOf(plan)
  const isRunning = plan.liveViewEnabled === true && (hasLiveViewFeature(plan) || !isOffered)
  const allowed = (...actions: LiveViewAction[]) => (canChange ? actions : [])
  if (isRunning) {
    const renewal = left <= lowSeconds ? allowed('renew') : []
    const removal = isOffered && left > 0 ? allowed('remove') : []
    return { secondsLeft: left, isGivenUp: false, actions: [...renewal, ...removal] }
  }
  const hasPeriod = (plan.liveViewDuration ?? 0) > 0 && now < expirationDate
  if (hasPeriod && status === 'reactivation') {
    return { secondsLeft: undefined, isGivenUp: false, actions: allowed('remove') }
  }
  // Where it has been switched off already, to have it again is a purchase with a price.
  if (hasPeriod && plan.liveViewEnabled) return { secondsLeft: undefined, isGivenUp: true, actions: allowed('resume') }
  return { secondsLeft: left > 0 ? left : undefined, isGivenUp: false, actions: allowed('add') }
}
