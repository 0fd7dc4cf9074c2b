import { cancelUnsubscribing, changePaymentCardForCameraPlan } from '../../../cloud/operations/plan_changes'
import { AppLogger } from '../../../diagnostics/app_logger'
import { Gatekeeper } from '../../../diagnostics/gatekeeper'
import { CardsUseCase } from '../../../domain/plans/cards_use_case'
import { DevicePlans } from '../../../domain/plans/device_plans'
import { courseOf, periodPrice } from '../../../domain/plans/plan_summary'
import { planPriceText } from '../../../domain/plans/price_texts'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import type { Get } from '../../../kernel/scope'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { supportsLiveView } from '../../../models/camera/device_kind'
import type { CardModel } from '../../../models/plans/card_model'
import { formatBillingDay } from '../../../utils/billing_days'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { withCard } from '../cards/ask_for_card'
import {
  availablePlansRoute,
  type CameraPlanActionsPageArgs,
  liveViewActivationRoute,
  type PurchaseResult,
  processingPaymentErrorRoute,
  subscriptionReceiptRoute,
} from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'

/** From a wish to the page that carries it out, or to its end where there is nothing to choose. */
export class CameraPlanActionsBloc {
  #isClosed = false
  #running: Promise<void> | undefined

  constructor(
    private readonly get: Get,
    private readonly args: CameraPlanActionsPageArgs,
    private readonly close: (result?: PurchaseResult) => void,
  ) {}

  /** Once, also when the page wakes up again. */
  begin(): void {
    this.#running ??= this.#run()
  }

  dispose(): void {
    this.#isClosed = true
  }

  async #run(): Promise<void> {
    try {
      // Where the way goes on to another page, that closes it.
      const end = await this.#act()
      if (end !== 'goesOn') this.close(end)
    } catch (error) {
      AppLogger.e(`The plan action ${this.args.action} failed`, error)
      this.get(Feedback).showFailure(error, commonTexts.somethingWentWrongError)
      this.close()
    }
  }

  async #act(): Promise<PurchaseResult | 'goesOn' | undefined> {
    const { camera, planCard, source } = this.args
    let { action } = this.args
    if (action === 'renew' && !(await this.#agreesToGoOn())) return undefined
    const found = await withCard(this.get, { action, camera, source }, () => this.#waitFor(this.#findCard()))
    if (!found || this.#isClosed) return undefined
    const router = this.get(Router)
    // The pause has begun meanwhile.
    if (action === 'renew' && found.plan?.cameraPlan?.status === 'reactivation') action = 'reactivateSuspended'
    switch (action) {
      case 'checkCard':
        return 'done'
      case 'renew':
        return found.card && this.#renew(found.plan, found.card)
      default: {
        if (found.plan?.cameraPlan?.status === 'activeNotPaid') {
          router.replace(processingPaymentErrorRoute, { camera })
          return 'goesOn'
        }
        // A paused plan isn't changed but begun again, with any there is.
        const present = found.plan?.cameraPlan?.status === 'reactivation' ? undefined : found.plan
        if (planCard) {
          const receipt = {
            kind: 'plan',
            plan: planCard,
            cameras: [camera],
            cameraPlanAction: action,
            present,
          } as const
          const isOffered = action === 'subscribe' && !present && planCard.liveView && supportsLiveView(camera.model)
          if (isOffered) router.replace(liveViewActivationRoute, { receipt })
          else router.replace(subscriptionReceiptRoute, receipt)
        } else router.replace(availablePlansRoute, { camera, action, activeCameraPlan: present })
        return 'goesOn'
      }
    }
  }

  /** A plan that was about to pause is charged again: nobody should agree to that with a stray tap. */
  async #agreesToGoOn(): Promise<boolean> {
    const { id, name, modelName = '' } = this.args.camera
    const plan = await this.#waitFor(this.get(DevicePlans).present(id))
    if (this.#isClosed) return false
    const { kind, day } = plan ? courseOf(plan) : {}
    if (!plan || kind !== 'pauses') return true
    const { title, message, action, decline } = texts.cancelPauseQuestion
    const price = periodPrice(plan, modelName)
    const answer = await this.get(Feedback).dialog(QuestionDialog, {
      title: title(name),
      message: message(day ? formatBillingDay(day) : texts.soon, price ? planPriceText(plan, price) : undefined),
      action,
      decline,
    })
    return answer === true && !this.#isClosed
  }

  /** What the phone knows of the plan is enough to begin with: a purchase asks for its price anew. */
  async #findCard(): Promise<{ readonly plan: CameraPlanModel | undefined; readonly card: CardModel | undefined }> {
    const plans = this.get(DevicePlans)
    const { camera, action } = this.args
    const known = plans.of(camera.id)
    const plan = known.status === 'ready' ? known.data.plan : await plans.present(camera.id)
    // In that design one sees the prices first, and the receipt asks for the card.
    const isForLater = action !== 'renew' && this.get(Gatekeeper).isOn('newSubscriptionOnboardingFlow')
    return { plan, card: isForLater ? undefined : await this.get(CardsUseCase).resolvePaymentCard(plan) }
  }

  /** The plan goes on as it was. A card that can't be charged next time gives way to the one that can. */
  async #renew(plan: CameraPlanModel | undefined, card: CardModel): Promise<PurchaseResult | undefined> {
    const { id, name } = this.args.camera
    const hasCard = plan?.cameraPlan?.cardInfo?.cardId === card.cardId
    const operations = [...(hasCard ? [] : [changePaymentCardForCameraPlan(id, card.cardId)]), cancelUnsubscribing(id)]
    const words = { done: texts.renewed(name), failed: texts.planNotChanged }
    if (!(await this.get(Feedback).change(this.get(DevicePlans).change(id, ...operations), words, { isSaid: true })))
      return undefined
    const planId = String(plan?.cameraPlan?.id ?? '')
    this.get(PlanAnalytics).trackOnPlan('data_plan_renewed', this.args.camera, { imei: id, plan_id: planId })
    return 'done'
  }

  #waitFor<T>(work: Promise<T>): Promise<T> {
    return this.get(Feedback).whileLoading(work)
  }
}
