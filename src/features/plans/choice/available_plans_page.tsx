import { Receipt } from 'lucide-react'
import { useState } from 'react'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { removeFeatureSubscription } from '../../../cloud/operations/plan_changes'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { DevicePlans } from '../../../domain/plans/device_plans'
import { isPresentPlan, isUpgrade } from '../../../domain/plans/plan_choice'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useOwn, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { useValue } from '../../../kernel/state'
import { hasLiveViewFeature, isTiered } from '../../../models/camera/camera_plan_model'
import { supportsLiveView } from '../../../models/camera/device_kind'
import { featurePrice, isSameCard, type PlanCardModel, type PlanDuration } from '../../../models/plans/plan_card'
import text from '../../../theme/text.module.css'
import { formatMoney } from '../../../utils/money'
import { CheckRow } from '../../../widgets/fields/option_row'
import { ModeBanner } from '../../../widgets/frames/mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { PageTabs } from '../../../widgets/frames/page_tabs'
import { NoticeDialog } from '../../../widgets/frames/question_dialog'
import { LoadableView } from '../../../widgets/states/loadable_view'
import { PlaceholderWidget, ShaderProgressWidget } from '../../../widgets/states/state_views'
import { Button } from '../../../widgets/touch/button'
import {
  type AvailablePlansPageArguments,
  bundleConfigRoute,
  liveViewActivationRoute,
  type PurchaseResult,
  planInfoRoute,
  type SubscriptionReceiptArgumentsModel,
  subscriptionReceiptRoute,
} from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { AvailablePlansBloc } from './available_plans_bloc'
import styles from './choice.module.css'
import { PlanCard } from './plan_card_view'

/** The plans for a device by the month and by the year, the present one marked. */
export default function AvailablePlansPage({
  argument,
  close,
}: PageProps<AvailablePlansPageArguments, PurchaseResult>) {
  const { camera, activeCameraPlan: present } = argument
  const bloc = useOwn(get => new AvailablePlansBloc(get, argument))
  const { cards, shown, chosen } = useValue(bloc.state)
  const hasLiveView = hasLiveViewFeature(present)
  const [wantsLiveView, setWantsLiveView] = useState(hasLiveView)
  const next = useNext(argument, () => close('done'))
  const card = chosen[shown]
  // Live view can't be added to a smaller plan that begins later.
  const canHaveLiveView = card?.liveView !== undefined && supportsLiveView(camera.model)
  const canAddLiveView = canHaveLiveView && (hasLiveView || isUpgrade(card, present))
  const includesLiveView = canAddLiveView && wantsLiveView
  const isChange = card && (!isPresentPlan(card, present) || (canHaveLiveView && includesLiveView !== hasLiveView))

  const listOf = (duration: PlanDuration) => (
    <div className={styles.list}>
      <div role="radiogroup" aria-label={texts.choiceTitle}>
        {cards.data
          ?.filter(each => each.duration === duration)
          .map(each => (
            <PlanCard
              key={each.id}
              card={each}
              isChosen={isSameCard(each, card)}
              isPresent={isPresentPlan(each, present)}
              onChoose={() => bloc.choose(each)}
            />
          ))}
      </div>
      {card && <AboutPlan card={card} />}
      {canHaveLiveView && card.liveView && (
        <CheckRow
          label={texts.withLiveView}
          second={texts.liveViewPrice(
            formatMoney(featurePrice(card.liveView), card.currencyCode),
            Math.floor((card.liveView.duration ?? 0) / 60),
          )}
          isOn={includesLiveView}
          isDisabled={!canAddLiveView}
          onChange={setWantsLiveView}
          testId="availablePlans_live_view"
        />
      )}
    </div>
  )
  const durations = (['monthly', 'annual'] as const).filter(each =>
    cards.data?.some(({ duration }) => duration === each),
  )
  return (
    <PageFrame
      title={texts.choiceTitle}
      content="fills"
      banner={<ModeBanner />}
      bottom={
        card && (
          <Button look="filled" disabled={!isChange} onClick={() => void next(card, includesLiveView)}>
            {texts.actionNext}
          </Button>
        )
      }
    >
      <LoadableView
        value={cards}
        failed={texts.plansFailed}
        failedIcon={Receipt}
        onRetry={() => void bloc.load()}
        skeleton={<Blocks />}
      >
        {data =>
          data.length === 0 ? (
            <PlaceholderWidget title={texts.noPlans} image={Receipt} />
          ) : durations.length === 1 ? (
            listOf(durations[0] ?? 'monthly')
          ) : (
            <PageTabs
              shown={shown}
              onShow={duration => bloc.show(duration)}
              tabs={durations.map(key => ({ key, title: texts[key], content: listOf(key) }))}
            />
          )
        }
      </LoadableView>
    </PageFrame>
  )
}

function AboutPlan({ card }: { readonly card: PlanCardModel }) {
  const router = useRouter()
  return (
    <Button className={styles.about} onClick={() => void router.push(planInfoRoute, { card })}>
      <span className={text.bodyMedium}>{texts.aboutPlan(card.displayName)}</span>
    </Button>
  )
}

/** Where the chosen plan leads: to its devices, to live view, or straight to its price. */
function useNext({ camera, action, activeCameraPlan: present }: AvailablePlansPageArguments, onDone: () => void) {
  const router = useRouter()
  const feedback = useInstance(Feedback)
  const cloud = useInstance(CloudProvider)
  const plans = useInstance(DevicePlans)
  const cameras = useInstance(CamerasBloc)

  const endLiveView = async ({ liveView }: PlanCardModel) => {
    if (!liveView) return
    try {
      await feedback.whileLoading(cloud.send(removeFeatureSubscription(camera.id, liveView.featureId)))
      void plans.load(camera.id, 'after')
      void cameras.refreshItem(camera.id)
      feedback.showMessage(texts.liveViewRemoved(camera.name), { type: 'successful' })
      onDone()
    } catch (error) {
      AppLogger.e('Live view was not removed', error)
      feedback.showFailure(error, commonTexts.somethingWentWrongError)
    }
  }
  return async (card: PlanCardModel, includesLiveView: boolean) => {
    const hasLiveView = hasLiveViewFeature(present)
    if (isPresentPlan(card, present) && hasLiveView && !includesLiveView) return endLiveView(card)
    if (isTiered(present, camera.modelName ?? '')) await feedback.dialog(NoticeDialog, texts.recalculation)
    if (card.plan.bundleInfo?.numberDevicesInBundle === 0)
      return void router.push(bundleConfigRoute, { plan: card, camera })
    const receipt: SubscriptionReceiptArgumentsModel = {
      kind: 'plan',
      plan: card,
      cameras: [camera],
      cameraPlanAction: action,
      present,
      featureExtensionAction: includesLiveView === hasLiveView ? undefined : includesLiveView ? 'enable' : 'suspend',
    }
    const isOffered = !present && !includesLiveView && card.liveView && supportsLiveView(camera.model)
    if (isOffered) void router.push(liveViewActivationRoute, { receipt })
    else void router.push(subscriptionReceiptRoute, receipt)
  }
}

const Blocks = () => (
  <ShaderProgressWidget>
    {[1, 2, 3].map(place => (
      <div key={place} className={styles.block} />
    ))}
  </ShaderProgressWidget>
)
