import type { ActivationState } from '../../models/camera/activation_state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { type CameraPlanModel, presentPrice, priceForPeriod } from '../../models/camera/camera_plan_model'
import { withVat } from '../../models/plans/plan_card'
import { billingDay } from '../../utils/billing_days'

// What a device's plan means for its owner.

/** What a month or a year of it costs, with VAT. */
export function periodPrice(plan: CameraPlanModel, category: string): number | undefined {
  const price = priceForPeriod(plan)
  const entry = presentPrice(plan, category)
  return price === undefined || !entry ? price : withVat(price, plan.cameraPlan?.duration || 1, entry)
}

/**
 * How it goes on: `runs` by itself; `changes` into another plan; `pauses` and comes back; `ends`; `paused` already; or it
 * is `unpaid`. The day is when that happens.
 */
export interface PlanCourse {
  readonly kind: 'runs' | 'changes' | 'pauses' | 'ends' | 'paused' | 'unpaid'
  readonly day: Temporal.PlainDate | undefined
  /** When a paused plan goes on. */
  readonly resumesOn: Temporal.PlainDate | undefined
}

export function courseOf({ cameraPlan }: CameraPlanModel): PlanCourse {
  const day = billingDay(cameraPlan?.expirationDate)
  const resumesOn = billingDay(cameraPlan?.resumeOnDate)
  switch (cameraPlan?.status) {
    case 'activeNotPaid':
      return { kind: 'unpaid', day, resumesOn: undefined }
    case 'reactivation':
      return { kind: 'paused', day: undefined, resumesOn: billingDay(cameraPlan.subscriptionUnixDatetime) }
    case 'downgradingActive':
      return { kind: 'changes', day, resumesOn: undefined }
    case 'expiringActive':
    case 'suspendingActive':
      return { kind: resumesOn ? 'pauses' : 'ends', day, resumesOn }
    default:
      return { kind: 'runs', day: billingDay(cameraPlan?.expirationDate ?? cameraPlan?.nextBillingDate), resumesOn }
  }
}

const gone: readonly ActivationState[] = ['suspended', 'detached', 'unknown']
const atWork: readonly ActivationState[] = ['active', 'timeoutOnboarding']

/** Whether the device is served at present. A plan that will end or pause serves it until then. */
export function planStatus(
  { activationState }: Pick<AppCameraModel, 'activationState'>,
  plan: CameraPlanModel | undefined,
): 'active' | 'inactive' | 'deactivated' {
  if (gone.includes(activationState)) return 'deactivated'
  const status = plan?.cameraPlan?.status
  if (!atWork.includes(activationState) || !status) return 'inactive'
  return status === 'reactivation' || status === 'unknown' ? 'deactivated' : 'active'
}
