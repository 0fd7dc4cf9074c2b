import type { CurrentAndUpcomingPlan } from '../../../domain/plans/device_plans_db_provider'
import { getPlanRenewalStatus, isPlanAboutToChange } from '../../../domain/plans/plan_price_and_status'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import type { BasicCameraPlanModel } from '../../../models/plans/basic_camera_plan_model'
import { plansTexts as texts } from '../plans_texts'

/** Name of the plan that follows after the paid period. Undefined if the current plan continues. */
export function getUpcomingPlanName(
  { cameraPlan }: CameraPlanModel,
  upcoming: BasicCameraPlanModel | undefined,
): string | undefined {
  const { basicSubscriptionId, duration, prolongationDuration: next = duration } = cameraPlan ?? {}
  if (!upcoming) return undefined
  if (next !== duration) return texts.planByPeriod(upcoming.displayName, next)
  return upcoming.id === basicSubscriptionId ? undefined : upcoming.displayName
}

/**
 * Name of the plan to which the device was going to change, if a pause has replaced the change. Undefined if the user
 * has canceled the pause since.
 */
export function getCanceledPlanName(
  { plan: previous, upcoming }: CurrentAndUpcomingPlan,
  { plan: current }: CurrentAndUpcomingPlan,
): string | undefined {
  if (!previous || !current || !isPlanAboutToChange(previous) || isPlanAboutToChange(current)) return undefined
  if (getPlanRenewalStatus(current).kind === 'runs') return undefined
  const isSamePlan = current.cameraPlan?.basicSubscriptionId === previous.cameraPlan?.basicSubscriptionId
  return isSamePlan ? (getUpcomingPlanName(previous, upcoming) ?? texts.anotherPlan) : undefined
}
