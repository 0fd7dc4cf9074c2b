import type { PageProps } from '../../../kernel/route'
import type { PromoCodeResultPageArgs } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { PlanChangeSuccessView } from '../receipt/plan_change_success_view'

/** Confirms that a promo code was redeemed, with its plan, billing period and benefit. */
export default function PromoCodeResultPage({
  argument: { camera, plan, benefit },
  close,
}: PageProps<PromoCodeResultPageArgs>) {
  const name = texts.planFor(plan.basicPlan?.displayName ?? texts.planLoading, camera.name)
  const months = plan.cameraPlan?.duration
  return (
    <PlanChangeSuccessView
      title={texts.redeemedTitle}
      what={months === 1 || months === 12 ? texts.planByPeriod(name, months) : name}
      about={[benefit]}
      onDone={() => close()}
      testId="promoCodeResult_finish"
    />
  )
}
