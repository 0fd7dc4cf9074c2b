import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import type { DelayedPromoCodeDetail, DelayedPromoCodes } from '../../../models/plans/promo_codes_for_later_charges'
import text from '../../../theme/text.module.css'
import { formatMoney } from '../../../utils/money'
import { plansTexts as texts } from '../plans_texts'
import styles from './device_plan.module.css'

interface PlanBenefitsProps {
  readonly plan: CameraPlanModel
  /** Whether to show the discounts on the current plan, or on the plan that follows it. */
  readonly of: Exclude<DelayedPromoCodes['cameraSubscriptionType'], 'unknown'>
}

/** Lists the discounts by promo codes on the next charges. */
export function PlanBenefits({ plan, of }: PlanBenefitsProps) {
  const benefits = plan.delayedAppliedPromoCodes
    .filter(({ cameraSubscriptionType }) => cameraSubscriptionType === of)
    .flatMap(({ details }) => details)
    .flatMap(detail => benefitText(detail, plan.currencyCode) ?? [])
  if (benefits.length === 0) return null
  return (
    <ul className={`${styles.benefits} ${text.labelMedium}`}>
      {benefits.map(benefit => (
        <li key={benefit}>{benefit}</li>
      ))}
    </ul>
  )
}

function benefitText({ type, value }: DelayedPromoCodeDetail, currency: string | undefined): string | undefined {
  switch (type) {
    case 'percentageDiscount':
      return texts.percentOff(Number(value.toFixed(2)))
    case 'valueDiscount':
      return texts.amountOff(formatMoney(value, currency))
    case 'freeOfCharge':
    case 'freeOfChargeFeature':
      return texts.freeMonths(Math.trunc(value))
    case 'unknown':
      return undefined
  }
}
