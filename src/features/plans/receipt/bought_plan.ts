import { isPresentPlan, isUpgrade } from '../../../domain/plans/plan_choice'
import type { ReceiptData } from '../../../domain/plans/receipt'
import type { LiveViewReceiptArgumentsModel, SubscriptionReceiptArgumentsModel } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'

/** "Unlimited + for Creek Crossing" */
export const boughtName = ({ plan, cameras }: SubscriptionReceiptArgumentsModel): string =>
  cameras.length === 1
    ? texts.planFor(plan.displayName, cameras[0]?.name ?? '')
    : texts.planForDevices(plan.displayName, cameras.length)

/** Who buys minutes has live view already. */
export const liveViewName = ({ camera, liveViewAction }: LiveViewReceiptArgumentsModel): string =>
  texts[liveViewAction === 'activation' ? 'liveViewFor' : 'liveTimeFor'](camera.name)

/** A smaller plan begins when the present one is over. Undefined for all that begin at once, though they may be paid later. */
export const startsLaterOn = (
  { plan, present }: SubscriptionReceiptArgumentsModel,
  { scheduledFeeDate, nextBillingDate }: ReceiptData,
): Temporal.PlainDate | undefined =>
  present && !isPresentPlan(plan, present) && !isUpgrade(plan, present)
    ? (scheduledFeeDate ?? nextBillingDate)
    : undefined
