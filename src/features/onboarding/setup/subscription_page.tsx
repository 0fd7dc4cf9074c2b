import { Receipt } from 'lucide-react'
import { useServerData } from '../../../cloud/use_server_data'
import { useFeatureFlag } from '../../../diagnostics/feature_flags/use_feature_flag'
import { isUnlimitedPlan } from '../../../domain/plans/offered_plans'
import { getPlanCardPriceText } from '../../../domain/plans/price_texts'
import { PurchaseAnalyticsReporterRegistry } from '../../../domain/plans/purchase_reporters'
import { PurchaseProcessor } from '../../../domain/plans/purchases'
import { getVideoOnDemandPrice } from '../../../domain/plans/receipt'
import { useDependency, useDisposable, useOnPageOpen, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import type { PlanCardModel } from '../../../models/plans/plan_card'
import text from '../../../theme/text.module.css'
import { formatMoney } from '../../../utils/money'
import { addThousandsSeparators } from '../../../utils/text'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { LoadableView } from '../../../widgets/states/loadable_view'
import {
  CenteredLoadingSpinner,
  PlaceholderWidget,
} from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../../widgets/touch/button'
import { openPlanChangePage, openUnlimitedPlanPromo } from '../../plans/plans_api'
import { CameraSeriesIconWidget } from '../camera_series_icon_widget'
import { DeviceLoadingBoundary } from '../device_loading_boundary'
import { DeviceOnboardingAnalyticsUseCase, formatPlanNameForAnalytics } from '../onboarding_analytics'
import type { DeviceSetupPageArgs } from '../onboarding_routes'
import { onboardingTexts } from '../onboarding_texts'
import { usePageLoadFailureTracking } from '../use_page_load_failure_tracking'
import styles from './setup_page.module.css'
import { SubscriptionBloc } from './subscription_bloc'

const texts = onboardingTexts.subscription

/**
 * Proposes one plan that suits most users, with a button to see the other plans. The pages for the purchase itself are
 * in the plans feature.
 */
export default function SubscriptionPage({ argument, close }: PageProps<DeviceSetupPageArgs, 'done'>) {
  return (
    <DeviceLoadingBoundary title={texts.title} cameraId={argument.cameraId}>
      {camera => <Proposal camera={camera} onDone={() => close('done')} onLeft={() => close()} />}
    </DeviceLoadingBoundary>
  )
}

interface ProposalProps {
  readonly camera: AppCameraModel
  readonly onDone: () => void
  /** Called if the user leaves while the bank hasn't confirmed the payment yet. */
  readonly onLeft: () => void
}

function Proposal({ camera, onDone, onLeft }: ProposalProps) {
  const router = useRouter()
  const analytics = useDependency(DeviceOnboardingAnalyticsUseCase)
  const purchases = useDependency(PurchaseProcessor)
  const bloc = useDisposable(SubscriptionBloc.make(camera))
  const isStepByStep = useFeatureFlag('newSubscriptionOnboardingFlow')
  useDisposable(get => get(PurchaseAnalyticsReporterRegistry).register(analytics))
  const proposal = useServerData(bloc.proposal)
  useOnPageOpen(() => analytics.track('subscription'))

  const hasFailed = proposal.status === 'failed'
  usePageLoadFailureTracking(hasFailed, {
    failed: () => analytics.track('planFailed'),
    left: () => analytics.track('planFailureLeft'),
  })

  const { card, kind, hasNoAlternative } = proposal.data ?? {}
  const choose = async (planCard?: PlanCardModel) => {
    if (planCard || kind === 'present') analytics.track('paymentNext')
    if (kind === 'present') return onDone()
    if (planCard) analytics.track('planNext', { 'Plan Selected': formatPlanNameForAnalytics(planCard) })
    else analytics.track('planChanged')
    const action = kind === 'paused' ? 'reactivateSuspended' : 'subscribe'
    // Remind users of the benefits of the unlimited plan before they choose another one.
    const showsBenefits =
      !planCard && card && isUnlimitedPlan(card) && deviceTypeOf(camera.model) === 'camera' && isStepByStep
    const isDone = showsBenefits
      ? await openUnlimitedPlanPromo(router, { card, plans: { camera, action } })
      : await openPlanChangePage(router, { camera, action, planCard })
    if (isDone) onDone()
    // The order was sent, but its result isn't known yet. Leave the page, so that the plan isn't proposed again.
    else if (purchases.isPlanOrdered(camera.id)) onLeft()
  }
  return (
    <PageFrame
      title={texts.title}
      bottom={
        proposal.data && (
          <>
            <Button
              look="filled"
              disabled={!card && kind !== 'present'}
              onClick={() => void choose(card)}
              {...getTestIdAttributes('subscriptionPlanNext')}
            >
              {onboardingTexts.next}
            </Button>
            {!hasNoAlternative && <Button onClick={() => void choose()}>{texts.other}</Button>}
          </>
        )
      }
    >
      <LoadableView
        value={proposal}
        failed={texts.failed}
        failedIcon={Receipt}
        onRetry={() => {
          analytics.track('planRetried')
          void bloc.proposal.reload()
        }}
        skeleton={<CenteredLoadingSpinner />}
      >
        {data => (
          <div className={styles.page}>
            <CameraSeriesIconWidget model={camera.model} />
            <p className={text.headlineSmall}>{camera.name}</p>
            {data.card && <Plan card={data.card} />}
            {!data.card && data.kind !== 'present' && <PlaceholderWidget title={texts.noPlan} image={Receipt} />}
            <p className={`${styles.tip} ${text.bodyMedium}`}>
              {data.kind !== 'present' ? texts.tip : data.card ? texts.present : texts.hasPlan}
            </p>
          </div>
        )}
      </LoadableView>
    </PageFrame>
  )
}

function Plan({ card }: { readonly card: PlanCardModel }) {
  const photos = card.plan.basicImageLimit
  const videoPrice = getVideoOnDemandPrice(card)
  return (
    <section className={styles.plan} aria-label={card.displayName}>
      <h2 className={text.headlineSmall}>{card.displayName}</h2>
      <p className={text.titleMedium}>{getPlanCardPriceText(card)}</p>
      {photos !== 0 && (
        <p className={text.bodyMedium}>{photos ? texts.photos(addThousandsSeparators(photos)) : texts.unlimited}</p>
      )}
      {videoPrice !== undefined && (
        <p className={text.bodyMedium}>{texts.videoOnDemand(formatMoney(videoPrice, card.currencyCode))}</p>
      )}
    </section>
  )
}
