import { CloudProvider } from '../../../cloud/cloud_provider'
import { validateBundlePromoCode, validatePromoCode } from '../../../cloud/operations/promo_codes'
import { AppLogger } from '../../../diagnostics/app_logger'
import { Gatekeeper } from '../../../diagnostics/gatekeeper'
import { packageSize } from '../../../domain/plans/beyond_plan'
import { isClearNo, promoCodeErrorOf, subscriptionsErrorOf } from '../../../domain/plans/plan_refusals'
import type { OpenPurchase, PurchaseEnd } from '../../../domain/plans/purchases'
import { commonTexts } from '../../../kernel/common_texts'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import type { Get } from '../../../kernel/scope'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { monthsOf } from '../../../models/plans/plan_card'
import { NoticeDialog } from '../../../widgets/frames/question_dialog'
import { camerasRoute } from '../../cameras/cameras_routes'
import { PlanAnalytics, type ReceiptStep } from '../analytics/plan_analytics'
import { askForCard } from '../cards/ask_for_card'
import {
  addCardRoute,
  type CardNeed,
  cameraPlanInfoRoute,
  isStep,
  paymentErrorRoute,
  purchaseFlow,
  type ReceiptArgumentsModel,
  subscriptionResultRoute,
} from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { boughtName, liveViewName, startsLaterOn } from './bought_plan'
import { PromoCodeDialog } from './promo_code_dialog'
import type { Confirmation, SubscriptionReceiptBloc } from './subscription_receipt_bloc'
import { tellOfDouble, tellOfPurchase } from './tell_of_purchase'

/** What happens around a payment: the questions before it, and where the user finds themselves afterwards. */
export class ReceiptFlow {
  #hasLeft = false
  /** Paid, or left to end by itself. */
  #isOver = false
  readonly #analytics: PlanAnalytics

  constructor(
    private readonly get: Get,
    private readonly args: ReceiptArgumentsModel,
    private readonly bloc: SubscriptionReceiptBloc,
  ) {
    this.#analytics = get(PlanAnalytics)
  }

  /** Whether all charges to come are listed. Cameras' plans have that design where the flag says so. */
  get isScheduled(): boolean {
    const { args } = this
    const [camera] = args.kind === 'plan' ? args.cameras : []
    const isForCamera =
      args.kind === 'plan' && args.cameras.length === 1 && camera && deviceTypeOf(camera.model) === 'camera'
    return isForCamera === true && this.get(Gatekeeper).isOn('newOnboardingFlow')
  }

  /** A purchase whose end isn't known yet comes before a new one. */
  async takeUp(): Promise<void> {
    const open = this.bloc.openPurchase
    if (!open || !this.bloc.isChoosing) return
    // Without an outcome the user has signed out.
    const end = await this.bloc.settle(open).catch(() => undefined)
    if (!end) return
    const { outcome } = end
    await tellOfPurchase(this.get, outcome, open)
    if (this.#hasLeft) return
    const isPaid = outcome === 'paid' || outcome === 'paidMore'
    const isSame =
      this.args.kind === 'package' ? open.order.transmissions !== undefined : open.name === this.#purchase.name
    // What has just turned out to be paid isn't offered again.
    if (isPaid && isSame) this.#end()
    else void this.bloc.load()
  }

  async confirm(): Promise<Confirmation | undefined> {
    if (this.get(CloudProvider).isDemoMode) {
      this.get(Feedback).showMessage(commonTexts.notSupportedInDemoModeError, { type: 'info' })
      return undefined
    }
    const purchase = this.#purchase
    const isCounted = this.bloc.isChoosing && this.bloc.state.value.hasAgreed
    if (isCounted) this.#track('Confirm')
    this.get(Feedback).forgetMessage()
    const end = await this.bloc.confirm()
    if (end === undefined) return undefined
    if (end === 'paid' || end === 'paidMore' || end === 'agreed') {
      this.#isOver = true
      this.#track('Success')
    } else if (end === 'cardRefused' || end === 'notPaid' || typeof end === 'object') this.#track('Failed')
    await this.#follow(end, purchase)
    return end
  }

  /** Why there is no price, where trying again wouldn't help. */
  get obstacle(): 'notAllowed' | 'notWithPlan' | undefined {
    const { receipt } = this.bloc.state.value
    const reason = receipt.status === 'failed' ? subscriptionsErrorOf(receipt.error) : undefined
    // The cloud is still busy with another change.
    if (reason === 'notAllowedForUserSubscription') return 'notAllowed'
    return reason === 'notSubscribed' && this.args.kind === 'liveView' ? 'notWithPlan' : undefined
  }

  noteNotAllowed(): void {
    const { args } = this
    if (args.kind !== 'plan') return
    this.#analytics.trackStep({ camera: args.cameras[0], action: 'upgrade' }, 'Upgrade Inprogress', { card: args.plan })
  }

  readonly retry = (): void => {
    this.#analytics.trackWithoutPrice(this.args, 'Try Again', false)
    void this.bloc.load()
  }

  /** The choice that led here would offer once more what may be paid by now. */
  readonly leave = (): void => {
    this.#isOver = true
    this.#hasLeft = true
    this.get(Router).finish(purchaseFlow)
  }

  async changeCard(): Promise<void> {
    if (!this.bloc.isChoosing) return
    const cardId = this.bloc.state.value.card?.cardId
    const need = this.#cardNeed(cardId)
    // The button asks for the first card and is the answer, too.
    if (cardId === undefined)
      for (const step of ['asked', 'agreed'] as const) this.#analytics.trackCard(need, cardId, step)
    // Also after going back: the card may have been taken all the same.
    await this.get(Router).push(addCardRoute, { cardId, need })
    await this.#reloadCards()
  }

  async addCode(): Promise<void> {
    const { args } = this
    if (args.kind !== 'plan' || !this.bloc.isChoosing) return
    if (this.get(CloudProvider).isDemoMode) {
      return this.get(Feedback).showMessage(commonTexts.notSupportedInDemoModeError, { type: 'info' })
    }
    const { plan, cameras } = args
    const devices = cameras.map(({ id }) => id)
    const question = (code: string) => ({ code, planId: plan.id, duration: monthsOf[plan.duration] })
    const analytics = this.#analytics
    const validate = async (code: string) => {
      const validation = plan.plan.bundleInfo
        ? validateBundlePromoCode(question(code), devices)
        : validatePromoCode(question(code), devices[0] ?? '')
      try {
        const accepted = await this.get(CloudProvider).send(validation)
        analytics.trackPlanReceipt(args, 'Promocode_Apply', true)
        return accepted
      } catch (error) {
        analytics.trackPlanReceipt(args, 'Promocode_Apply', promoCodeErrorOf(error) === 'delayedApplying')
        throw error
      }
    }
    const onRefused = () => analytics.trackPlanReceipt(args, 'Promocode_Failed')
    analytics.trackPlanReceipt(args, 'Promocode')
    const answer = await this.get(Feedback).dialog(
      PromoCodeDialog,
      { validate, onRefused },
      { closesOnTapBeside: false },
    )
    analytics.trackPlanReceipt(args, answer ? 'Promocode_Success' : 'Promocode_Cancel')
    if (!answer) return
    if ('code' in answer) return this.bloc.setCode(answer.code)
    this.bloc.setLaterCode(answer.later)
    await this.get(Feedback).dialog(NoticeDialog, texts.promoCodeLater)
  }

  readonly removeCodes = (): void => {
    const { args } = this
    if (!this.bloc.isChoosing) return
    const isReported = args.kind === 'plan' && this.get(Gatekeeper).isOn('newOnboardingFlow')
    if (isReported) this.#analytics.trackPlanReceipt(args, 'Promocode_Remove')
    this.bloc.removeCodes()
  }

  dispose(): void {
    this.#hasLeft = true
    if (this.#isOver) return
    const { receipt } = this.bloc.state.value
    if (receipt.status === 'failed' && !receipt.data) {
      this.#analytics.trackWithoutPrice(this.args, 'Cancel', this.obstacle === 'notAllowed')
    } else this.#track('Cancel')
  }

  #track(step: ReceiptStep): void {
    this.#analytics.trackReceipt(this.args, step, this.bloc.state.value.packageCount)
  }

  /** The user's first card is reported as a step of this purchase. A replacement is the same whatever is bought. */
  #cardNeed(cardId: string | undefined): CardNeed {
    const { args } = this
    const isFirst = cardId === undefined
    if (args.kind === 'plan') return { action: isFirst ? args.cameraPlanAction : 'checkCard', camera: args.cameras[0] }
    const source = isFirst && 'purchaseSource' in args ? args.purchaseSource : undefined
    return { action: 'checkCard', camera: args.camera, source }
  }

  /** As the user is told of it when they are elsewhere. */
  get #purchase(): Pick<OpenPurchase, 'name' | 'startsOn'> {
    const { args } = this
    const { packageCount, receipt } = this.bloc.state.value
    if (args.kind === 'liveView') return { name: liveViewName(args) }
    if (args.kind !== 'plan') return { name: texts.packageOf(packageCount * packageSize) }
    const startsOn = receipt.data && startsLaterOn(args, receipt.data)?.toString()
    return { name: boughtName(args), startsOn }
  }

  async #follow(end: Confirmation, purchase: Pick<OpenPurchase, 'name' | 'startsOn'>): Promise<void> {
    const feedback = this.get(Feedback)
    if (this.#hasLeft) {
      const outcome = outcomeOfSent(end)
      if (outcome) await tellOfPurchase(this.get, outcome, purchase)
      return
    }
    switch (end) {
      case 'notAgreed':
        return
      case 'noCard':
        return this.#withNewCard(undefined)
      case 'cardExpires':
        return this.#withNewCard(this.bloc.state.value.card?.cardId)
      case 'priceChanged':
        return feedback.showMessage(texts.priceChanged, { type: 'error' })
      case 'agreed':
        return this.get(Router).finish(purchaseFlow, 'done')
      case 'untraceable':
        return tellOfPurchase(this.get, end, purchase)
      case 'cardRefused':
        return this.#offerOtherCard()
      case 'notPaid':
        return void (await feedback.dialog(NoticeDialog, texts.notPaid))
      case 'paidMore':
        await tellOfDouble(this.get)
        return this.#finish()
      case 'paid':
        return this.#finish()
      default:
        return this.#tellRefusal(end.refusal)
    }
  }

  /** With the card in its place the purchase goes on as it was confirmed. */
  async #withNewCard(cardId: string | undefined): Promise<void> {
    if (await askForCard(this.get, this.#cardNeed(cardId), cardId)) await this.#payWith(cardId)
  }

  /** The newest card, which has taken the place of the given one. */
  async #payWith(cardId: string | undefined): Promise<void> {
    const isSamePrice = await this.#reloadCards()
    const { card, receipt } = this.bloc.state.value
    // A card that is no better would ask for the next one for ever. Without one before, the user hasn't confirmed yet.
    if (isSamePrice === undefined || cardId === undefined || !card || card.isNearlyExpired) return
    if (isSamePrice) await this.confirm()
    else if (receipt.status === 'ready') this.get(Feedback).showMessage(texts.priceChanged, { type: 'error' })
  }

  async #offerOtherCard(): Promise<void> {
    const { card } = this.bloc.state.value
    const choice = await this.get(Router).push(paymentErrorRoute, { card })
    if (choice) this.#analytics.trackRefusedCard(this.args, choice)
    if (choice === 'tryAgain') await this.confirm()
    if (choice !== 'paymentUpdate') return
    const args = { cardId: card?.cardId, need: this.#cardNeed(card?.cardId) }
    if ((await this.get(Router).push(addCardRoute, args)) === 'success') await this.#payWith(card?.cardId)
  }

  async #tellRefusal(error: unknown): Promise<void> {
    const reason = promoCodeErrorOf(error)
    if (AppFailure.from(error).kind === 'cancelled') {
      return this.get(Feedback).showMessage(texts.otherPayment, { type: 'error' })
    }
    AppLogger.w(`The purchase was refused: ${error}`)
    // Whatever didn't answer, it was before anything was ordered.
    if (!isClearNo(error)) return this.get(Feedback).showMessage(texts.notOrdered, { type: 'error', force: true })
    if (reason && reason !== 'delayedApplying') {
      return this.get(Feedback).showMessage(texts.promoCodeError[reason], { type: 'error' })
    }
    await this.get(Feedback).dialog(NoticeDialog, texts.paymentFailed)
  }

  #end(): void {
    this.#isOver = true
    this.get(Router).finish(purchaseFlow, 'done')
  }

  async #finish(): Promise<void> {
    const { args, bloc } = this
    const router = this.get(Router)
    const feedback = this.get(Feedback)
    const { receipt, packageCount } = bloc.state.value
    switch (args.kind) {
      case 'plan': {
        const [camera] = args.cameras
        if (args.featureExtensionAction === 'suspend')
          feedback.showMessage(texts.liveViewRemoved(camera?.name ?? ''), { type: 'info' })
        if (this.isScheduled) {
          await bloc.showConfirmed()
          // What began on the device's plan ends there, where it can be seen, and so does a step of setting it up.
          const endsHere = router.paths.includes(cameraPlanInfoRoute.path) || isStep(router)
          const isNew = args.cameraPlanAction === 'subscribe'
          if (isNew) this.#analytics.trackPlanReceipt(args, 'Completed')
          if (endsHere || isNew) return router.finish(purchaseFlow, endsHere ? 'done' : 'setUp')
        }
        return receipt.data && router.replace(subscriptionResultRoute, { receipt: args, price: receipt.data })
      }
      case 'liveView':
        if (args.liveViewAction !== 'activation') {
          feedback.showMessage(texts.minutesBought(args.camera.name), { type: 'successful' })
          return router.finish(purchaseFlow, 'done')
        }
        // There it can be tried at once, unless there is more to be set up first.
        if (args.openingSource === 'planInfo' && !isStep(router))
          router.navigate(camerasRoute, 'showAfterLiveViewActivationPage')
        else router.finish(purchaseFlow, 'done')
        return feedback.showMessage(texts.liveViewBought(args.camera.name), { type: 'successful' })
      case 'package':
        // Who wanted a video has it asked for at once.
        feedback.showMessage(texts.packagesBought(packageCount * packageSize), {
          type: 'successful',
          outlastsWork: true,
        })
        return router.finish(purchaseFlow, 'done')
      case 'item':
        return router.finish(purchaseFlow, 'done')
    }
  }

  /** Says whether the price has stayed the same; undefined when that isn't known. */
  async #reloadCards(): Promise<boolean | undefined> {
    try {
      return await this.get(Feedback).whileLoading(this.bloc.reloadCards())
    } catch (error) {
      AppLogger.d(`The cards can’t be read anew: ${error}`)
      this.get(Feedback).showFailure(error, commonTexts.somethingWentWrongError)
      return undefined
    }
  }
}

/** What has become of a payment. Undefined where nothing was sent, or nobody can know yet. */
function outcomeOfSent(end: Confirmation): PurchaseEnd['outcome'] | undefined {
  switch (end) {
    case 'notAgreed':
    case 'noCard':
    case 'priceChanged':
    case 'agreed':
      return undefined
    case 'cardRefused':
    case 'cardExpires':
      return 'refused'
    default:
      if (typeof end === 'string') return end
      // Who has signed out leaves it open, and hears of it when they are back.
      return AppFailure.from(end.refusal).kind === 'cancelled' ? undefined : 'refused'
  }
}
