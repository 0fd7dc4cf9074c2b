import type { ActivationState } from '../../models/camera/activation_state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import {
  type CameraPlanModel,
  hasLiveViewFeature,
  presentPrice,
  priceForPeriod,
} from '../../models/camera/camera_plan_model'
import { liveViewFeature } from '../../models/plans/basic_plan_model'
import { featurePrice, withVat } from '../../models/plans/plan_card'
import { billingDay, billingToday, daysUntil } from '../../utils/billing_days'

// What a device's plan means for its owner.

interface PlanOfDevice {
  readonly plan: CameraPlanModel
  readonly category: string
}

/** What a card pays for some plans on a day. Undefined when something speaks against the usual prices. */
export function chargeOn(
  day: Temporal.PlainDate,
  cardId: string | undefined,
  plans: readonly PlanOfDevice[],
): number | undefined {
  let sum = 0
  for (const { plan, category } of plans) {
    const { cardInfo, basicSubscriptionId, prolongationBasicSubscriptionId: following } = plan.cameraPlan ?? {}
    if (cardInfo && cardInfo.cardId !== cardId) continue
    const { kind, day: next } = courseOf(plan)
    const price = periodPrice(plan, category)
    if (next?.equals(day) && (kind === 'runs' || kind === 'changes')) {
      const isOther = kind === 'changes' || (following !== undefined && following !== basicSubscriptionId)
      if (price === undefined || isOther || plan.delayedAppliedPromoCodes.length > 0) return undefined
      sum += price
    }
    if (kind === 'runs' && limitResetDay(plan)?.equals(day)) sum += liveViewPriceOf(plan) ?? 0
  }
  return sum || undefined
}

/** What a month or a year of it costs, with VAT. */
export function periodPrice(plan: CameraPlanModel, category: string): number | undefined {
  const price = priceForPeriod(plan)
  const entry = presentPrice(plan, category)
  return price === undefined || !entry ? price : withVat(price, plan.cameraPlan?.duration || 1, entry)
}

/** What live view adds to it each month, also to a plan by the year. */
export function liveViewPriceOf(plan: CameraPlanModel): number | undefined {
  const feature = liveViewFeature(plan.basicPlan)
  return feature && hasLiveViewFeature(plan) ? featurePrice(feature) : undefined
}

/**
 * How it goes on: `runs` by itself; `changes` into another plan; `pauses`; `paused` already; or it is `unpaid`. The day is
 * when that happens.
 */
interface PlanCourse {
  readonly kind: 'runs' | 'changes' | 'pauses' | 'paused' | 'unpaid'
  readonly day: Temporal.PlainDate | undefined
  /** When it goes on after its pause. Without a day that is when its owner wants it again. */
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
      return { kind: 'pauses', day, resumesOn }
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

/** When the device's photos and minutes begin anew. Then live view is charged. */
export function limitResetDay(plan: CameraPlanModel): Temporal.PlainDate | undefined {
  const days = plan.cameraPlan?.daysTillLimitReset
  return days === undefined ? undefined : billingToday().add({ days })
}

/**
 * When live view is charged, if that's before the plan is: by the year it is long before. A single day between them only
 * says that the phone's date isn't the cloud's.
 */
export function liveViewDayBefore(plan: CameraPlanModel): Temporal.PlainDate | undefined {
  const { day } = courseOf(plan)
  const reset = limitResetDay(plan)
  const isEarlier = day && reset && daysUntil(day, reset) > 1
  return isEarlier && liveViewPriceOf(plan) ? reset : undefined
}
