import { Video } from 'lucide-react'
import { DevicePlans } from '../../../domain/plans/device_plans'
import { useInstance, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { liveViewFeature } from '../../../models/plans/basic_plan_model'
import text from '../../../theme/text.module.css'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Icon } from '../../../widgets/icons/icon'
import { Button } from '../../../widgets/touch/button'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { liveViewPriceText } from '../live_view_price'
import {
  buyLiveView,
  type LiveViewActivationPageArgs,
  type PurchaseResult,
  subscriptionReceiptRoute,
} from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import styles from './live_view_activation_page.module.css'

/** Live view can be had later, too: to go on without it is one tap. */
export default function LiveViewActivationPage({
  argument: { receipt },
  close,
}: PageProps<LiveViewActivationPageArgs, PurchaseResult>) {
  const router = useRouter()
  const analytics = useInstance(PlanAnalytics)
  const plans = useInstance(DevicePlans)
  const isWithPlan = receipt.kind === 'plan'
  const camera = isWithPlan ? receipt.cameras[0] : receipt.camera
  const present = isWithPlan ? undefined : plans.of(receipt.camera.id).data?.plan
  const feature = isWithPlan ? receipt.plan.liveView : liveViewFeature(present?.basicPlan)
  const currency = isWithPlan ? receipt.plan.currencyCode : present?.currencyCode
  const goOn = async (featureExtensionAction: 'enable' | undefined) => {
    if (receipt.kind === 'liveView') {
      analytics.trackLiveViewOffer(featureExtensionAction !== undefined)
      // Without it there is nothing to pay.
      if (!featureExtensionAction) close()
      else if (await buyLiveView(router, receipt)) close('done')
      return
    }
    const chosen = { ...receipt, featureExtensionAction }
    analytics.trackPlanReceipt(chosen, 'Offer')
    void router.push(subscriptionReceiptRoute, chosen)
  }
  return (
    <PageFrame
      title={texts.withLiveView}
      bottom={
        <>
          <Button look="filled" onClick={() => void goOn('enable')}>
            {texts.addLiveView}
          </Button>
          <Button onClick={() => void goOn(undefined)}>{texts.skipLiveView}</Button>
        </>
      }
    >
      <div className={styles.offer}>
        <Icon of={Video} size={48} />
        <h2 className={text.headlineSmall}>{texts.liveViewOffer(camera?.name ?? '')}</h2>
        <p className={text.bodyLarge}>{texts.liveViewOfferAbout}</p>
        {feature && <p className={text.titleMedium}>{liveViewPriceText(feature, currency)}</p>}
      </div>
    </PageFrame>
  )
}
