import { Receipt } from 'lucide-react'
import { useState } from 'react'
import { useServerData } from '../../../cloud/use_server_data'
import { useFeatureFlag } from '../../../diagnostics/feature_flags/use_feature_flag'
import { useClosePageWithDevice } from '../../../domain/devices/use_device'
import {
  canSelectPlan,
  getYearlyBillingSavingPercent,
  isCurrentPlan,
  isPlanUpgrade,
} from '../../../domain/plans/offered_plans'
import { useDependency, useDisposable, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { useObservableValue, withStoredData } from '../../../kernel/state'
import { hasLiveViewFeature } from '../../../models/camera/camera_plan_model'
import { deviceTypeOf, supportsLiveView } from '../../../models/camera/device_kind'
import { isSamePlanAndDuration, type PlanCardModel, type PlanDuration } from '../../../models/plans/plan_card'
import text from '../../../theme/text.module.css'
import { CheckboxRow } from '../../../widgets/fields/radio_and_checkbox_rows'
import { ModeBanner } from '../../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { PageTabs } from '../../../widgets/frames/page_tabs'
import { LoadableView } from '../../../widgets/states/loadable_view'
import { PlaceholderWidget, ShaderProgressWidget } from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../../widgets/touch/button'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { formatLiveViewPrice } from '../live_view_price'
import {
  type AvailablePlansPageArguments,
  isPurchaseDuringOnboarding,
  type PlanPurchasePageResult,
  planInfoRoute,
} from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { AvailablePlansBloc } from './available_plans_bloc'
import styles from './choice.module.css'
import { PlanCard } from './plan_card'
import { PausePlanOrRemoveDeviceButton, PlanDetails, PlanSelector } from './plan_selection'
import { PlanSelectionHandler } from './plan_selection_handler'

/** Lets the user choose a plan for a device, billed monthly or yearly. Marks the current plan. */
export default function AvailablePlansPage({
  argument,
  close,
}: PageProps<AvailablePlansPageArguments, PlanPurchasePageResult>) {
  const { camera, action, activeCameraPlan: currentPlan } = argument
  const hasPlanCards = useFeatureFlag('newSubscriptionOnboardingFlow')
  // During onboarding, the plan can't be paused or removed here: it may just have been moved to the new device.
  const isSettingUp = isPurchaseDuringOnboarding(useRouter())
  const bloc = useDisposable(AvailablePlansBloc.make(argument))
  const nextStep = useDisposable(PlanSelectionHandler.make(argument, () => close('done')))
  const analytics = useDependency(PlanAnalytics)
  const request = useServerData(bloc.request)
  const { shown, chosen, ...state } = useObservableValue(bloc.state)
  const cards = withStoredData(request, state.cards)
  useClosePageWithDevice(camera)
  const hasLiveView = hasLiveViewFeature(currentPlan)
  const [wantsLiveView, setWantsLiveView] = useState(hasLiveView)
  const card = chosen[shown]
  // Live view can't be added to a smaller plan that starts later, to a paused plan, or to a bundle.
  const canHaveLiveView =
    card?.liveView !== undefined &&
    !card.plan.bundleInfo &&
    supportsLiveView(camera.model) &&
    action !== 'changeSuspendedPlan'
  const canAddLiveView = canHaveLiveView && (hasLiveView || isPlanUpgrade(card, currentPlan))
  const includesLiveView = canAddLiveView && wantsLiveView
  const isOtherPlan = card && !isCurrentPlan(card, currentPlan)
  const canContinue = isOtherPlan ? canSelectPlan(card) : canHaveLiveView && includesLiveView !== hasLiveView

  const choose = (each: PlanCardModel) => {
    const step = each.duration === 'annual' ? 'Yearly' : 'Monthly'
    if (action !== 'upgrade') analytics.trackStep({ camera, action }, step, { card: each })
    bloc.choose(each)
    if (each.duration !== shown) bloc.show(each.duration)
  }
  const show = (duration: PlanDuration) => {
    analytics.trackTab({ camera, action }, duration === 'annual' ? 'Yearly' : 'Monthly')
    bloc.show(duration)
  }
  const toggleLiveView = (isOn: boolean) => {
    if (action !== 'upgrade') {
      if (isOn) analytics.trackLiveView('Device Plan_Include Live View', camera, { Unselected: 'Selected' })
      else analytics.trackLiveView('Live View Suspend', camera)
    }
    nextStep.removesLiveView = hasLiveView && !isOn
    setWantsLiveView(isOn)
  }

  const renderCards = (duration: PlanDuration) => (
    <div className={styles.list}>
      <div role="radiogroup" aria-label={texts.choiceTitle}>
        {cards.data
          ?.filter(each => each.duration === duration)
          .map(each => (
            <PlanCard
              key={each.id}
              card={each}
              isChosen={isSamePlanAndDuration(each, card)}
              isPresent={isCurrentPlan(each, bloc.currentPlan)}
              onChoose={() => choose(each)}
            />
          ))}
      </div>
      {card && deviceTypeOf(camera.model) === 'camera' && <AboutPlan card={card} argument={argument} />}
      {canHaveLiveView && card.liveView && (
        <CheckboxRow
          label={texts.withLiveView}
          second={formatLiveViewPrice(card.liveView, card.currencyCode)}
          isOn={includesLiveView}
          isDisabled={!canAddLiveView}
          onChange={toggleLiveView}
          testId="availablePlans_live_view"
        />
      )}
    </div>
  )
  const renderDetails = () => card && <PlanDetails card={card} camera={camera} currentPlan={currentPlan} />
  const durations = (['monthly', 'annual'] as const).filter(each =>
    cards.data?.some(({ duration }) => duration === each),
  )
  // Feeders and weather stations have one plan with two billing periods, so they need no tabs.
  const hasPeriodTabs = !hasPlanCards || deviceTypeOf(camera.model) === 'camera'
  const isInTabs = hasPeriodTabs && durations.length !== 1
  const saving = Math.max(0, ...(cards.data ?? []).map(each => getYearlyBillingSavingPercent(each, bloc.currentPlan)))
  const titles = { monthly: texts.monthly, annual: saving > 0 ? texts.annualSaving(saving) : texts.annual }
  return (
    <PageFrame
      title={texts.choiceTitle}
      content={isInTabs ? 'fills' : 'scrolls'}
      banner={<ModeBanner />}
      bottom={
        card && (
          <>
            {hasPlanCards && (
              <PlanSelector
                cards={cards.data ?? []}
                chosen={card}
                currentPlan={bloc.currentPlan}
                hasAllPeriods={!hasPeriodTabs}
                onChoose={choose}
              />
            )}
            <Button
              look="filled"
              disabled={!canContinue}
              onClick={() => void nextStep.continueWith(card, includesLiveView)}
            >
              {texts.actionNext}
            </Button>
            {hasPlanCards && currentPlan && !isSettingUp && (
              <PausePlanOrRemoveDeviceButton camera={camera} plan={currentPlan} onDone={() => close('done')} />
            )}
          </>
        )
      }
    >
      <LoadableView
        value={cards}
        failed={texts.plansFailed}
        failedIcon={Receipt}
        onRetry={() => {
          analytics.trackStep({ camera, action: 'upgrade' }, 'Try Again')
          void bloc.request.reload()
        }}
        skeleton={<Blocks />}
      >
        {data =>
          data.length === 0 ? (
            <PlaceholderWidget title={texts.noPlans} image={Receipt} />
          ) : isInTabs ? (
            <PageTabs
              shown={shown}
              onShow={show}
              tabs={durations.map(key => ({
                key,
                title: titles[key],
                content: hasPlanCards ? renderDetails() : renderCards(key),
              }))}
            />
          ) : hasPlanCards ? (
            renderDetails()
          ) : (
            renderCards(durations[0] ?? 'monthly')
          )
        }
      </LoadableView>
    </PageFrame>
  )
}

interface AboutPlanProps {
  readonly card: PlanCardModel
  readonly argument: AvailablePlansPageArguments
}

function AboutPlan({ card, argument: { camera, action } }: AboutPlanProps) {
  const router = useRouter()
  const analytics = useDependency(PlanAnalytics)
  const open = async () => {
    const period = card.duration === 'annual' ? 'Yearly' : 'Monthly'
    const end = action === 'update' ? 'Close' : action === 'profileCameraSubscription' ? 'Cancel' : undefined
    if (end) analytics.trackStep({ camera, action }, `${period}_Information`, { card })
    await router.push(planInfoRoute, { card, camera })
    if (end) analytics.trackStep({ camera, action }, `${period}_Information_${end}`, { card })
  }
  return (
    <Button className={styles.about} onClick={() => void open()}>
      <span className={text.bodyMedium}>{texts.aboutPlan}</span>
    </Button>
  )
}

const Blocks = () => (
  <ShaderProgressWidget>
    {[1, 2, 3].map(place => (
      <div key={place} className={styles.block} />
    ))}
  </ShaderProgressWidget>
)
