import { cancelUnsubscribing, changePaymentCardForCameraPlan } from '../../../cloud/api_calls/plan_changes'
import { AppLogger } from '../../../diagnostics/app_logger'
import { Gatekeeper } from '../../../diagnostics/feature_flags/gatekeeper'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { CardsUseCase } from '../../../domain/plans/payment_cards_use_case'
import { getPlanRenewalStatus } from '../../../domain/plans/plan_price_and_status'
import { getPriceTextWithoutPause } from '../../../domain/plans/price_texts'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import type { DependencyGetter } from '../../../kernel/scope'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { supportsLiveView } from '../../../models/camera/device_kind'
import type { CardModel } from '../../../models/plans/payment_card_model'
import { formatBillingDate } from '../../../utils/billing_dates'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { PaymentCardPrompt } from '../cards/payment_card_prompt'
import {
  availablePlansRoute,
  type CameraPlanActionsPageArgs,
  liveViewActivationRoute,
  type PlanPurchasePageResult,
  subscriptionReceiptRoute,
  unpaidPlanRoute,
} from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'

const dependenciesOf = (get: DependencyGetter) => ({
  plans: get(DevicePlansStore),
  cards: get(CardsUseCase),
  cardPrompt: get(PaymentCardPrompt),
  feedback: get(Feedback),
  router: get(Router),
  gatekeeper: get(Gatekeeper),
  analytics: get(PlanAnalytics),
})

/**
 * Starts an action for a device's plan: finds a payment card, then opens the page for the action. Renewing a plan needs
 * no page and is done immediately.
 */
export class CameraPlanActionsBloc {
  static readonly make =
    (args: CameraPlanActionsPageArgs, close: (result?: PlanPurchasePageResult) => void) => (get: DependencyGetter) =>
      new CameraPlanActionsBloc(dependenciesOf(get), args, close)

  #isClosed = false

  constructor(
    private readonly services: ReturnType<typeof dependenciesOf>,
    private readonly args: CameraPlanActionsPageArgs,
    private readonly close: (result?: PlanPurchasePageResult) => void,
  ) {}

  async begin(): Promise<void> {
    try {
      // If another page has replaced this one, closing it has no effect.
      this.close(await this.#openNext())
    } catch (error) {
      AppLogger.e(`The plan action ${this.args.action} failed`, error)
      this.services.feedback.showFailure(error, commonTexts.somethingWentWrongError)
      this.close()
    }
  }

  dispose(): void {
    this.#isClosed = true
  }

  async #openNext(): Promise<PlanPurchasePageResult | undefined> {
    const { camera, planCard, source } = this.args
    let { action } = this.args
    if (action === 'renew' && !(await this.#confirmRenewal())) return undefined
    const current = await this.services.cardPrompt.runWithCard({ action, camera, source }, () =>
      this.#waitFor(this.#findCard()),
    )
    if (!current || this.#isClosed) return undefined
    const { router } = this.services
    // If the pause has started meanwhile, the plan can't be renewed anymore and has to be resumed.
    if (action === 'renew' && current.plan?.cameraPlan?.status === 'reactivation') action = 'reactivateSuspended'
    switch (action) {
      case 'checkCard':
        return 'done'
      case 'renew':
        return current.card && this.#renew(current.plan, current.card)
      default: {
        if (current.plan?.cameraPlan?.status === 'activeNotPaid') {
          router.replace(unpaidPlanRoute, { camera })
          return undefined
        }
        // After a pause, the user can choose any plan, as if the device had none.
        const currentPlan = current.plan?.cameraPlan?.status === 'reactivation' ? undefined : current.plan
        if (planCard) {
          const receipt = {
            kind: 'plan',
            plan: planCard,
            cameras: [camera],
            cameraPlanAction: action,
            currentPlan,
          } as const
          const isOffered =
            action === 'subscribe' && !currentPlan && planCard.liveView && supportsLiveView(camera.model)
          if (isOffered) router.replace(liveViewActivationRoute, { receipt })
          else router.replace(subscriptionReceiptRoute, receipt)
        } else router.replace(availablePlansRoute, { camera, action, activeCameraPlan: currentPlan })
        return undefined
      }
    }
  }

  /** Asks for confirmation before a planned pause is canceled, because the plan will be charged again. */
  async #confirmRenewal(): Promise<boolean> {
    const { id, name, modelName = '' } = this.args.camera
    const plan = await this.#waitFor(this.services.plans.fetchCurrent(id))
    if (this.#isClosed) return false
    const { kind, day } = plan ? getPlanRenewalStatus(plan) : {}
    if (!plan || kind !== 'pauses') return true
    const { title, message, action, decline } = texts.cancelPauseQuestion
    const isSure = await this.services.feedback.dialog(ConfirmationDialog, {
      title: title(name),
      message: message(texts.onDateOrSoon(day && formatBillingDate(day)), getPriceTextWithoutPause(plan, modelName)),
      action,
      decline,
    })
    return isSure === true && !this.#isClosed
  }

  /**
   * Loads the device's plan and its payment card. A cached plan is enough, since the receipt page loads the current
   * price.
   */
  async #findCard(): Promise<{ readonly plan: CameraPlanModel | undefined; readonly card: CardModel | undefined }> {
    const { plans } = this.services
    const { camera, action } = this.args
    const cached = plans.of(camera.id)
    const plan = cached.status === 'ready' ? cached.data.plan : await plans.fetchCurrent(camera.id)
    // In the newer design, the user sees the prices first, and chooses the card later, on the receipt page.
    const choosesCardLater = action !== 'renew' && this.services.gatekeeper.isOn('newSubscriptionOnboardingFlow')
    return { plan, card: choosesCardLater ? undefined : await this.services.cards.resolvePaymentCard(plan) }
  }

  /** Cancels the planned pause, so that the plan continues unchanged. Future charges go to the given payment card. */
  async #renew(plan: CameraPlanModel | undefined, card: CardModel): Promise<PlanPurchasePageResult | undefined> {
    const { id, name } = this.args.camera
    const hasCard = plan?.cameraPlan?.cardInfo?.cardId === card.cardId
    const apiCalls = [...(hasCard ? [] : [changePaymentCardForCameraPlan(id, card.cardId)]), cancelUnsubscribing(id)]
    const messages = { done: texts.renewed(name), failed: texts.planNotChanged }
    const work = this.services.plans.change(id, ...apiCalls)
    if (!(await this.services.feedback.change(work, messages, { showsSuccess: true }))) return undefined
    const planId = String(plan?.cameraPlan?.id ?? '')
    this.services.analytics.trackOnPlan('data_plan_renewed', this.args.camera, { imei: id, plan_id: planId })
    return 'done'
  }

  #waitFor<T>(work: Promise<T>): Promise<T> {
    return this.services.feedback.whileLoading(work)
  }
}
