import { Receipt } from 'lucide-react'
import { useEffect } from 'react'
import { UnpaidBillsUseCase } from '../../../domain/plans/unpaid_bills_use_case'
import { useDevicePlan } from '../../../domain/plans/use_device_plan'
import { useDependency } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { useObservableValue } from '../../../kernel/state'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { PlaceholderWidget } from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import type { CameraPlanInfoPageArgs } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { PayUnpaidPlanButtons } from './plan_summary_section'

/** Shown instead of the available plans while the current plan is unpaid. Lets the user pay for it. */
export default function ProcessingPaymentErrorPage({ argument: { camera }, close }: PageProps<CameraPlanInfoPageArgs>) {
  const plan = useDevicePlan(camera.id).data?.plan
  const isPaying = useObservableValue(useDependency(UnpaidBillsUseCase).isPaying)
  const isPaid = plan !== undefined && plan.cameraPlan?.status !== 'activeNotPaid'
  useEffect(() => {
    if (isPaid) close()
  }, [isPaid, close])
  return (
    <PageFrame title={texts.changePlan} bottom={plan && <PayUnpaidPlanButtons camera={camera} plan={plan} showsCard />}>
      <PlaceholderWidget
        {...texts[isPaying ? 'notWhilePaying' : 'notWhileUnpaid']}
        image={Receipt}
        ignoreConnectivity
      />
    </PageFrame>
  )
}
