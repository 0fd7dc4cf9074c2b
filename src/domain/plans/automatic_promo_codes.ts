import {
  type EventParticipationModel,
  isPromoCodeValidForPlan,
  type PromoCodeModel,
} from '../../models/plans/promo_code_model'

// Finds the promo codes that belong to a device. They are applied automatically: the user needn't enter them.

const isFeatureCode = ({ benefit }: PromoCodeModel, featureId: number | undefined): boolean =>
  benefit.benefitType === 'freeOfChargeFeature' && benefit.value === featureId

interface PlanCriteria {
  readonly planId: number
  readonly months: number
  /** ID of the live view feature in the plan. */
  readonly featureId: number | undefined
}

/** Returns the newest promo code for the plan, and a promo code for live view. */
export function findAutomaticPromoCodes(
  participations: readonly EventParticipationModel[],
  { planId, months, featureId }: PlanCriteria,
): { readonly plan: PromoCodeModel | undefined; readonly liveView: PromoCodeModel | undefined } {
  const fits = (code: PromoCodeModel) => isPromoCodeValidForPlan(code, planId, months)
  const fitting = participations.filter(({ promoCodes }) => promoCodes.some(fits))
  const isForPlan = (event: EventParticipationModel) =>
    event.basicCameraSubscriptionId === planId && event.duration === months
  const event = fitting.find(isForPlan) ?? fitting[0]
  const newestFirst = (event?.promoCodes ?? []).toSorted((a, b) => b.startDate.localeCompare(a.startDate))
  const ofFeature = (code: PromoCodeModel) => fits(code) && isFeatureCode(code, featureId)
  return {
    plan: newestFirst.find(code => fits(code) && !isFeatureCode(code, featureId)),
    liveView: newestFirst.find(ofFeature) ?? participations.flatMap(({ promoCodes }) => promoCodes).find(ofFeature),
  }
}

/** Returns the promo code that makes a camera's first live view free. Undefined if there is none. */
export const findPromoCodeForFreeLiveView = (
  participations: readonly EventParticipationModel[],
  featureId: number,
): PromoCodeModel | undefined =>
  participations
    .find(({ promoCodes }) => promoCodes.length > 0)
    ?.promoCodes.find(code => code.code !== undefined && isFeatureCode(code, featureId))
