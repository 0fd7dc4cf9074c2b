import { Video } from 'lucide-react'
import { useInstance, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { featurePrice } from '../../../models/plans/plan_card'
import text from '../../../theme/text.module.css'
import { formatMoney } from '../../../utils/money'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Icon } from '../../../widgets/icons/icon'
import { Button } from '../../../widgets/touch/button'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { type LiveViewActivationPageArgs, type PurchaseResult, subscriptionReceiptRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import styles from './live_view_activation_page.module.css'

/** Live view can be had later, too: to go on without it is one tap. */
export default function LiveViewActivationPage({
  argument: { receipt },
}: PageProps<LiveViewActivationPageArgs, PurchaseResult>) {
  const router = useRouter()
  const analytics = useInstance(PlanAnalytics)
  const { plan, cameras, cameraPlanAction: action } = receipt
  const feature = plan.liveView
  const goOn = (featureExtensionAction: 'enable' | undefined) => {
    const chosen = { ...receipt, featureExtensionAction }
    const isCounted = action === 'subscribe' || action === 'profileCameraSubscription'
    if (isCounted) analytics.trackPlanReceipt(chosen, 'Offer')
    void router.push(subscriptionReceiptRoute, chosen)
  }
  return (
    <PageFrame
      title={texts.withLiveView}
      bottom={
        <>
          <Button look="filled" onClick={() => goOn('enable')}>
            {texts.addLiveView}
          </Button>
          <Button onClick={() => goOn(undefined)}>{texts.skipLiveView}</Button>
        </>
      }
    >
      <div className={styles.offer}>
        <Icon of={Video} size={48} />
        <h2 className={text.headlineSmall}>{texts.liveViewOffer(cameras[0]?.name ?? '')}</h2>
        <p className={text.bodyLarge}>{texts.liveViewOfferAbout}</p>
        {feature && (
          <p className={text.titleMedium}>
            {texts.liveViewPrice(
              formatMoney(featurePrice(feature), plan.currencyCode),
              Math.floor((feature.duration ?? 0) / 60),
            )}
          </p>
        )}
      </div>
    </PageFrame>
  )
}
