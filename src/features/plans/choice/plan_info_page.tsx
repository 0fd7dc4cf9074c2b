/*
 * Passes the card and the camera's model on to the shared view of limits and prices, and adds only
 * a page frame titled with the plan's name.
 */
import type { PageProps } from '../../../kernel/route'
import { PageFrame } from '../../../widgets/frames/page_frame'
import type { PlanInfoArgs } from '../plans_routes'
import { PlanLimitsAndPrices } from './plan_limits_and_prices'

/** Lists everything that a plan includes. */
export default function PlanInfoPage({ argument: { card, camera } }: PageProps<PlanInfoArgs>) {
  return (
    <PageFrame title={card.displayName} isName content="reads">
      <PlanLimitsAndPrices card={card} model={camera.model} />
    </PageFrame>
  )
}
