import { Receipt } from 'lucide-react'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { PlaceholderWidget } from '../../../widgets/states/state_views'
import { plansTexts as texts } from '../plans_texts'

/** Instead of the choice of plans, as long as the present one isn't paid. */
export default function ProcessingPaymentErrorPage() {
  return (
    <PageFrame title={texts.changePlan}>
      <PlaceholderWidget {...texts.notWhileUnpaid} image={Receipt} ignoreConnectivity />
    </PageFrame>
  )
}
