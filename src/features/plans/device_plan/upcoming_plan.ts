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
