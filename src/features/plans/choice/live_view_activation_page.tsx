/*
 * Makes one offer with two answers and continues differently depending on the receipt it is given.
 * With a new plan, either answer is written to a copy of the receipt and leads to the receipt
 * page. For a device that already has a plan, accepting starts the purchase and declining closes
 * the page. The feature and currency come from the offered plan in the first case and from the
 * plan store in the second, and the feature's id is then used to look for a promo code.
 */
import { Video } from 'lucide-react'
import { getEventParticipation } from '../../../cloud/api_calls/promo_codes'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { useAsyncData } from '../../../cloud/use_async_data'
import { useClosePageWithDevice } from '../../../domain/devices/use_device'
import { findPromoCodeForFreeLiveView } from '../../../domain/plans/automatic_promo_codes'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { useDependency, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { liveViewFeature } from '../../../models/plans/basic_camera_plan_model'
import text from '../../../theme/text.module.css'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { Icon } from '../../../widgets/icons/icon'
import { Button } from '../../../widgets/touch/button'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { formatLiveViewPrice } from '../live_view_price'
import { openLiveViewPurchase } from '../plans_api'
import { type LiveViewActivationPageArgs, type PlanPurchasePageResult, subscriptionReceiptRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import styles from './live_view_activation_page.module.css'

/**
 * Offers live view, either together with a new plan or for a device that already has a plan. The user can skip the
 * offer with one tap.
 */
export default function LiveViewActivationPage({
  argument: { receipt },
  close,
}: PageProps<LiveViewActivationPageArgs, PlanPurchasePageResult>) {
  const router = useRouter()
  const analytics = useDependency(PlanAnalytics)
  const plans = useDependency(DevicePlansStore)
  const isWithPlan = receipt.kind === 'plan'
  // A plan receipt can cover several devices, but the offer names and checks only the first. If
  // the list is empty, the camera is undefined and no promo codes are requested.
  const camera = isWithPlan ? receipt.cameras[0] : receipt.camera
  useClosePageWithDevice(camera)
  // Only a device with an existing plan needs the store. While the store has no data for it, there
  // is no currency yet, and the price line is left out as long as no feature is found.
  const currentPlan = isWithPlan ? undefined : plans.of(receipt.camera.id).data?.plan
  const feature = isWithPlan ? receipt.plan.liveView : liveViewFeature(currentPlan?.basicPlan)
  const currency = isWithPlan ? receipt.plan.currencyCode : currentPlan?.currencyCode
  const isFreeAtFirst = useIsFreeAtFirst(camera?.id, feature?.featureId)
  // An undefined action means that the user declined the offer.
  const openNext = async (featureExtensionAction: 'enable' | undefined) => {
    // Returns before the steps for a new plan, as no receipt page follows from here. If the
    // purchase gives a falsy result, the page stays open and the user can try again or skip.
    if (receipt.kind === 'liveView') {
      analytics.trackLiveViewOffer(featureExtensionAction !== undefined)
      // The user doesn't want live view, so there is nothing to pay.
      if (!featureExtensionAction) close()
      else if (await openLiveViewPurchase(router, receipt)) close('done')
      return
    }
    // Copies the receipt so that the page's argument stays unchanged. Declining continues as well,
    // because the plan itself still has to be paid for.
    const chosen = { ...receipt, featureExtensionAction }
    analytics.trackPlanReceipt(chosen, 'Offer')
    void router.push(subscriptionReceiptRoute, chosen)
  }
  return (
    <PageFrame
      title={texts.withLiveView}
      bottom={
        <>
          <Button look="filled" onClick={() => void openNext('enable')}>
            {isFreeAtFirst ? texts.addFreeLiveView : texts.addLiveView}
          </Button>
          <Button onClick={() => void openNext(undefined)}>{texts.skipLiveView}</Button>
        </>
      }
    >
      <div className={styles.offer}>
        <Icon of={Video} size={48} />
        <h2 className={text.headlineSmall}>{texts.liveViewOffer(camera?.name ?? '')}</h2>
        <p className={text.bodyLarge}>{texts.liveViewOfferAbout}</p>
        {isFreeAtFirst && <p className={`${styles.free} ${text.titleMedium}`}>{texts.freeLiveView}</p>}
        {feature && <p className={text.titleMedium}>{formatLiveViewPrice(feature, currency)}</p>}
      </div>
    </PageFrame>
  )
}

/** Whether the camera has a promo code for free live view. False until this is known. */
function useIsFreeAtFirst(device: string | undefined, feature: number | undefined): boolean {
  const cloud = useDependency(CloudProvider)
  const load = async (signal: AbortSignal) => {
    // Both ids are needed to find a matching promo code, so without them the answer is false and
    // no request is sent.
    if (device === undefined || feature === undefined) return false
    const participations = await cloud.send(getEventParticipation(device), { signal })
    return findPromoCodeForFreeLiveView(participations, feature) !== undefined
  }
  // The default also applies when loading fails, so the page promises free live view only after a
  // promo code was found.
  const [{ data: isFree = false }] = useAsyncData(load, { freshForMs: Number.POSITIVE_INFINITY })
  return isFree
}
