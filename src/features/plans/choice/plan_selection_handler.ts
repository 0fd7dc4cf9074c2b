import { updateReactivationPlan } from '../../../cloud/api_calls/plan_changes'
import { AppLogger } from '../../../diagnostics/app_logger'
import { Gatekeeper } from '../../../diagnostics/feature_flags/gatekeeper'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { isCurrentPlan, isPlanUpgrade } from '../../../domain/plans/offered_plans'
import { CardsUseCase } from '../../../domain/plans/payment_cards_use_case'
import { getPlanRenewalStatus } from '../../../domain/plans/plan_price_and_status'
import { getPlanCardPriceText } from '../../../domain/plans/price_texts'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import type { DependencyGetter } from '../../../kernel/scope'
import { hasLiveViewFeature, hasMultiDeviceDiscount } from '../../../models/camera/camera_plan_model'
import { supportsLiveView } from '../../../models/camera/device_kind'
import { getPaymentCardName } from '../../../models/plans/payment_card_model'
import { monthsByPlanDuration, type PlanCardModel } from '../../../models/plans/plan_card'
import { formatBillingDate } from '../../../utils/billing_dates'
import { ConfirmationDialog, NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { PaymentCardPrompt } from '../cards/payment_card_prompt'
import { LiveViewRemovalUseCase } from '../live_view_removal_use_case'
import {
  type AvailablePlansPageArguments,
  chooseDevicesForBundleRoute,
  liveViewActivationRoute,
  type SubscriptionReceiptArgumentsModel,
  subscriptionReceiptRoute,
} from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'

const isNewBundle = ({ plan }: PlanCardModel): boolean => plan.bundleInfo?.numberDevicesInBundle === 0
const canHaveLiveView = ({ plan, liveView }: PlanCardModel): boolean => liveView !== undefined && !plan.bundleInfo

const dependenciesOf = (get: DependencyGetter) => ({
  analytics: get(PlanAnalytics),
  feedback: get(Feedback),
  router: get(Router),
  gatekeeper: get(Gatekeeper),
  plans: get(DevicePlansStore),
  cards: get(CardsUseCase),
  cardPrompt: get(PaymentCardPrompt),
  liveViewRemoval: get(LiveViewRemovalUseCase),
})

/**
 * Continues after the user has selected a plan: opens the price overview, or a page that comes before it. Changes
 * that need no payment now, such as removing live view, are made without a price overview.
 */
export class PlanSelectionHandler {
  static readonly make = (args: AvailablePlansPageArguments, onDone: () => void) => (get: DependencyGetter) =>
    new PlanSelectionHandler(dependenciesOf(get), args, onDone)

  #hasContinued = false
  /** Whether the user has deselected the device's live view. Only for analytics. */
  removesLiveView = false

  constructor(
    private readonly services: ReturnType<typeof dependenciesOf>,
    private readonly args: AvailablePlansPageArguments,
    private readonly onDone: () => void,
  ) {}

  /** Never rejects: shows errors to the user. */
  async continueWith(card: PlanCardModel, includesLiveView: boolean): Promise<void> {
    try {
      await this.#handleSelection(card, includesLiveView)
    } catch (error) {
      AppLogger.e('Failed to continue with the selected plan', error)
      this.services.feedback.showFailure(error, commonTexts.somethingWentWrongError)
    }
  }

  async #handleSelection(card: PlanCardModel, includesLiveView: boolean): Promise<void> {
    const { camera, action, activeCameraPlan: currentPlan, prepare } = this.args
    if (prepare && !(await prepare())) return
    const { analytics } = this.services
    const hasLiveView = hasLiveViewFeature(currentPlan)
    // Choosing a plan for the time after a pause has the same analytics events as choosing a device's first plan.
    const trackedAction = action === 'changeSuspendedPlan' ? 'profileCameraSubscription' : action
    analytics.trackStep({ camera, action: trackedAction }, 'Next', { card, hasLiveView: includesLiveView })
    if (action === 'changeSuspendedPlan') return this.#changePausedPlan(card)
    if (isCurrentPlan(card, currentPlan) && hasLiveView && !includesLiveView) return this.#removeLiveView(card)
    // Warn that prices of other devices may change. For a new bundle, the page that selects its devices does this.
    if (!isNewBundle(card) && hasMultiDeviceDiscount(currentPlan, camera.modelName ?? '')) {
      const isTracked = action === 'update'
      if (isTracked) analytics.trackStep({ camera, action }, 'Next_Billing Adjustment', { card })
      if (!(await this.services.feedback.dialog(NoticeDialog, texts.recalculation, { closesOnOutsideTap: false })))
        return
      if (isTracked) analytics.trackStep({ camera, action }, 'Next_Billing Adjustment_Ok', { card })
    }
    if (hasLiveView && !includesLiveView && canHaveLiveView(card))
      analytics.trackLiveView('Live View Suspend_next', camera)
    await this.#openNextPage(card, includesLiveView)
  }

  dispose(): void {
    const { camera, action } = this.args
    if (this.#hasContinued) return
    this.services.analytics.trackStep({ camera, action }, 'Back')
    if (this.removesLiveView) this.services.analytics.trackLiveView('Live View Suspend_back', camera)
  }

  /** Whether to offer live view on a separate page when the user upgrades to a larger plan. */
  get #hasLiveViewPage(): boolean {
    return this.services.gatekeeper.isOn('newSubscriptionOnboardingFlow')
  }

  async #openNextPage(card: PlanCardModel, includesLiveView: boolean): Promise<void> {
    const { camera, action, activeCameraPlan: currentPlan } = this.args
    const { router } = this.services
    const isLiveViewUnchanged = includesLiveView === hasLiveViewFeature(currentPlan) || !canHaveLiveView(card)
    const receipt: SubscriptionReceiptArgumentsModel = {
      kind: 'plan',
      plan: card,
      cameras: [camera],
      cameraPlanAction: action,
      currentPlan,
      featureExtensionAction: isLiveViewUnchanged ? undefined : includesLiveView ? 'enable' : 'suspend',
    }
    const isNew =
      !currentPlan || (this.#hasLiveViewPage && !currentPlan.liveViewEnabled && isPlanUpgrade(card, currentPlan))
    const isOffered = isNew && !includesLiveView && canHaveLiveView(card) && supportsLiveView(camera.model)
    this.#hasContinued = true
    if (isNewBundle(card)) await router.push(chooseDevicesForBundleRoute, { plan: card, camera })
    else if (isOffered) await router.push(liveViewActivationRoute, { receipt })
    else await router.push(subscriptionReceiptRoute, receipt)
    // The user has come back without paying. A payment would have closed this page.
    this.#hasContinued = false
  }

  #findCard() {
    const { camera } = this.args
    const plan = this.services.plans.of(camera.id).data?.plan
    return this.services.feedback.whileLoading(this.services.cards.resolvePaymentCard(plan))
  }

  /** Removes live view without changing the plan. */
  async #removeLiveView({ liveView }: PlanCardModel): Promise<void> {
    const { camera } = this.args
    if (!liveView) return
    this.services.analytics.trackLiveView('Live View Suspend_confirm', camera)
    if (await this.services.liveViewRemoval.remove(camera, liveView)) this.#finish()
  }

  async #changePausedPlan(card: PlanCardModel): Promise<void> {
    const { camera } = this.args
    const paymentCard = await this.services.cardPrompt.runWithCard({ action: 'changeSuspendedPlan', camera }, () =>
      this.#findCard(),
    )
    if (!paymentCard) return
    const currentPlan = this.services.plans.of(camera.id).data?.plan
    const resumesOn = currentPlan && getPlanRenewalStatus(currentPlan).resumesOn
    const isSure = await this.services.feedback.dialog(ConfirmationDialog, {
      title: texts.afterPause.title(card.displayName),
      message: texts.afterPause.message(
        getPlanCardPriceText(card),
        getPaymentCardName(paymentCard),
        resumesOn ? formatBillingDate(resumesOn) : undefined,
      ),
      action: texts.afterPause.action,
    })
    if (!isSure) return
    const plan = {
      basicSubscriptionId: card.id,
      physicalDeviceIdentifier: camera.id,
      paymentCardId: paymentCard.cardId,
      duration: monthsByPlanDuration[card.duration],
    }
    const work = this.services.plans.change(camera.id, updateReactivationPlan(plan))
    const messages = { done: texts.planAfterPause(camera.name, card.displayName), failed: texts.planNotChanged }
    if (await this.services.feedback.change(work, messages, { showsSuccess: true })) this.#finish()
  }

  #finish(): void {
    this.#hasContinued = true
    this.onDone()
  }
}
