import { validateBundlePromoCode, validatePromoCode } from '../../../cloud/api_calls/promo_codes'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { Gatekeeper } from '../../../diagnostics/feature_flags/gatekeeper'
import { videosPerPackage } from '../../../domain/plans/automatic_media_purchases'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import {
  getPromoCodeErrorCode,
  getSubscriptionErrorCode,
  isRequestRefusedByServer,
} from '../../../domain/plans/plan_errors'
import type { FinalPurchaseResult } from '../../../domain/plans/purchases'
import { commonTexts } from '../../../kernel/common_texts'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import type { DependencyGetter } from '../../../kernel/scope'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { type CardModel, getPaymentCardName } from '../../../models/plans/payment_card_model'
import { monthsByPlanDuration } from '../../../models/plans/plan_card'
import { formatMoney } from '../../../utils/money'
import { ConfirmationDialog, NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { paymentTexts } from '../../../widgets/payment/payment_texts'
import { camerasRoute } from '../../cameras/cameras_routes'
import { PlanAnalytics, type ReceiptPageEvent } from '../analytics/plan_analytics'
import { PaymentCardPrompt } from '../cards/payment_card_prompt'
import {
  cameraPlanInfoRoute,
  isPurchaseDuringOnboarding,
  type PaymentCardPurpose,
  paymentCardFormRoute,
  paymentErrorRoute,
  planPurchaseFlow,
  type ReceiptArgumentsModel,
  subscriptionResultRoute,
} from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { PromoCodeDialog } from './promo_code_dialog'
import { getLiveViewPurchaseDisplayName, getPlanDowngradeStartDate, getPlanPurchaseDisplayName } from './purchase_names'
import { type DescribedPurchase, PurchaseNoticePresenter } from './purchase_notices'
import type { PaymentAttemptResult, SubscriptionReceiptBloc } from './subscription_receipt_bloc'

const dependenciesOf = (get: DependencyGetter) => ({
  analytics: get(PlanAnalytics),
  feedback: get(Feedback),
  router: get(Router),
  cloud: get(CloudProvider),
  gatekeeper: get(Gatekeeper),
  plans: get(DevicePlansStore),
  notices: get(PurchaseNoticePresenter),
  cardPrompt: get(PaymentCardPrompt),
})

/** Guides the user through a payment: payment card, promo code, confirmation, and what follows the result. */
export class ReceiptPageActionHandler {
  static readonly make = (args: ReceiptArgumentsModel, bloc: SubscriptionReceiptBloc) => (get: DependencyGetter) =>
    new ReceiptPageActionHandler(dependenciesOf(get), args, bloc)

  #hasLeft = false
  /** Whether the purchase was paid, or the user has left without waiting for the result. */
  #hasEnded = false

  constructor(
    private readonly services: ReturnType<typeof dependenciesOf>,
    private readonly args: ReceiptArgumentsModel,
    private readonly bloc: SubscriptionReceiptBloc,
  ) {}

  /** Whether to show the price overview with a payment schedule: for a camera's plan, if the feature flag is on. */
  get showsSchedule(): boolean {
    const { args } = this
    const [camera] = args.kind === 'plan' ? args.cameras : []
    const isForCamera =
      args.kind === 'plan' && args.cameras.length === 1 && camera && deviceTypeOf(camera.model) === 'camera'
    return isForCamera === true && this.services.gatekeeper.isOn('newOnboardingFlow')
  }

  /** If a purchase for the same device is still pending, waits for its result and shows it. */
  async finishPendingPurchase(): Promise<void> {
    const pending = await this.bloc.loadPendingPurchase()
    if (!pending || !this.bloc.isEditable) return
    // Without a result there's nothing to report: the user has signed out.
    const result = await this.bloc.waitForOutcome(pending).catch(() => undefined)
    if (!result) return
    const { outcome } = result
    await this.services.notices.showOutcome(outcome, pending)
    if (this.#hasLeft) return
    const isPaid = outcome === 'paid' || outcome === 'paidMore'
    const { kind } = this.args
    // The ordered video is on its way. With the result `done`, the app would order another one.
    if (isPaid && kind === 'item') return this.leave()
    // Close the page if the user has already paid for the same thing. Also close the page of another plan: the user has
    // chosen it in place of the device's previous plan, so its price and start date would be wrong.
    const isSettled =
      kind === 'plan' ||
      (kind === 'package' ? pending.order.transmissions !== undefined : pending.name === this.#purchase.name)
    if (isPaid && isSettled) this.#close()
    else void this.bloc.reload()
  }

  async confirm(): Promise<PaymentAttemptResult | undefined> {
    if (this.services.cloud.isDemoMode) {
      this.services.feedback.showMessage(commonTexts.notSupportedInDemoModeError, { type: 'info' })
      return undefined
    }
    const purchase = this.#purchase
    const isTracked = this.bloc.isEditable && this.bloc.state.value.hasAgreed
    if (isTracked) this.#track('Confirm')
    this.services.feedback.clearMessage()
    const result = await this.bloc.confirm()
    if (result === undefined) return undefined
    if (result === 'paid' || result === 'paidMore' || result === 'agreed') {
      this.#hasEnded = true
      this.#track('Success')
    } else if (result === 'cardRefused' || result === 'notPaid' || typeof result === 'object') this.#track('Failed')
    await this.#handleResult(result, purchase)
    return result
  }

  /** Why the purchase is impossible. Undefined if the price can be loaded, or if trying again may help. */
  get blockedReason(): 'notAllowed' | 'notWhilePaused' | 'notWithPlan' | 'notWithoutPlan' | undefined {
    const { args } = this
    const receipt = this.bloc.receipt.value
    const reason = receipt.status === 'failed' ? getSubscriptionErrorCode(receipt.error) : undefined
    // The server refuses a change to the plan while it's still processing another one.
    if (reason === 'notAllowedForUserSubscription') return 'notAllowed'
    if (reason !== 'notSubscribed' || args.kind === 'plan') return undefined
    if (args.kind !== 'liveView') return 'notWithoutPlan'
    const { plan } = this.services.plans.of(args.camera.id).data ?? {}
    return plan?.cameraPlan?.status === 'reactivation' ? 'notWhilePaused' : 'notWithPlan'
  }

  trackNotAllowed(): void {
    const { args } = this
    if (args.kind !== 'plan') return
    this.services.analytics.trackStep({ camera: args.cameras[0], action: 'upgrade' }, 'Upgrade Inprogress', {
      card: args.plan,
    })
  }

  readonly retry = (): void => {
    this.services.analytics.trackWithoutPrice(this.args, 'Try Again', false)
    void this.bloc.reload()
  }

  /** Closes all pages of the purchase, so that the user can't accidentally pay again from an earlier page. */
  readonly leave = (): void => {
    this.#hasEnded = true
    this.#hasLeft = true
    this.services.router.finishFlow(planPurchaseFlow)
  }

  async changeCard(): Promise<void> {
    if (!this.bloc.isEditable) return
    const cardId = this.bloc.state.value.card?.cardId
    const purpose = this.#cardPurpose(cardId)
    // Without a payment card, the page shows a button instead of a dialog that asks for a card. Track the same events
    // as for the dialog.
    if (cardId === undefined)
      for (const step of ['asked', 'agreed'] as const) this.services.analytics.trackCard(purpose, cardId, step)
    // Don't check the form's result, but always reload the payment cards after it closes: the new card may have been
    // saved even if the user went back.
    await this.services.router.push(paymentCardFormRoute, { cardId, purpose })
    await this.#reloadCards()
  }

  async addCode(): Promise<void> {
    const { args } = this
    if (args.kind !== 'plan' || !this.bloc.isEditable) return
    if (this.services.cloud.isDemoMode) {
      return this.services.feedback.showMessage(commonTexts.notSupportedInDemoModeError, { type: 'info' })
    }
    const { plan, cameras } = args
    const devices = cameras.map(({ id }) => id)
    const queryOf = (code: string) => ({ code, planId: plan.id, duration: monthsByPlanDuration[plan.duration] })
    const { analytics } = this.services
    const validate = async (code: string) => {
      const validation = plan.plan.bundleInfo
        ? validateBundlePromoCode(queryOf(code), devices)
        : validatePromoCode(queryOf(code), devices[0] ?? '')
      try {
        const accepted = await this.services.cloud.send(validation)
        analytics.trackPlanReceipt(args, 'Promocode_Apply', true)
        return accepted
      } catch (error) {
        analytics.trackPlanReceipt(args, 'Promocode_Apply', getPromoCodeErrorCode(error) === 'delayedApplying')
        throw error
      }
    }
    const onRefused = () => analytics.trackPlanReceipt(args, 'Promocode_Failed')
    analytics.trackPlanReceipt(args, 'Promocode')
    const entered = await this.services.feedback.dialog(
      PromoCodeDialog,
      { validate, onRefused },
      { closesOnOutsideTap: false },
    )
    analytics.trackPlanReceipt(args, entered ? 'Promocode_Success' : 'Promocode_Cancel')
    if (!entered) return
    if ('code' in entered) return this.bloc.setCode(entered.code)
    this.bloc.setLaterCode(entered.later)
    await this.services.feedback.dialog(NoticeDialog, texts.promoCodeLater)
  }

  readonly removeCodes = (): void => {
    const { args } = this
    if (!this.bloc.isEditable) return
    const isTracked = args.kind === 'plan' && this.services.gatekeeper.isOn('newOnboardingFlow')
    if (isTracked) this.services.analytics.trackPlanReceipt(args, 'Promocode_Remove')
    this.bloc.removeCodes()
  }

  dispose(): void {
    this.#hasLeft = true
    if (this.#hasEnded) return
    const receipt = this.bloc.receipt.value
    if (receipt.status === 'failed' && !receipt.data) {
      this.services.analytics.trackWithoutPrice(this.args, 'Cancel', this.blockedReason === 'notAllowed')
    } else this.#track('Cancel')
  }

  #track(step: ReceiptPageEvent): void {
    this.services.analytics.trackReceipt(this.args, step, this.bloc.state.value.packageCount)
  }

  /**
   * Returns what the payment card is for, which determines the analytics events. Adding the first card is tracked as a
   * step of this purchase, but replacing a card isn't.
   */
  #cardPurpose(cardId: string | undefined): PaymentCardPurpose {
    const { args } = this
    const isFirst = cardId === undefined
    if (args.kind === 'plan') return { action: isFirst ? args.cameraPlanAction : 'checkCard', camera: args.cameras[0] }
    const source = isFirst && 'purchaseSource' in args ? args.purchaseSource : undefined
    return { action: 'checkCard', camera: args.camera, source }
  }

  /** Description of the purchase for messages on other pages. */
  get #purchase(): DescribedPurchase {
    const { args } = this
    const { data: receipt } = this.bloc.receipt.value
    const isFree = receipt?.total === 0
    if (args.kind === 'liveView') return { name: getLiveViewPurchaseDisplayName(args), isFree }
    if (args.kind !== 'plan') return { name: texts.packageOf(this.bloc.state.value.packageCount * videosPerPackage) }
    const startsOn = receipt && getPlanDowngradeStartDate(args, receipt)?.toString()
    return { name: getPlanPurchaseDisplayName(args), startsOn, isFree }
  }

  async #handleResult(result: PaymentAttemptResult, purchase: DescribedPurchase): Promise<void> {
    const { feedback, notices } = this.services
    if (this.#hasLeft) {
      const outcome = outcomeOf(result)
      if (outcome) await notices.showOutcome(outcome, purchase)
      return
    }
    switch (result) {
      case 'notAgreed':
        return
      case 'noCard':
        return this.#askForCard(undefined)
      case 'cardExpires':
        return this.#askForCard(this.bloc.state.value.card?.cardId)
      case 'priceChanged':
        return feedback.showMessage(texts.priceChanged, { type: 'error' })
      case 'agreed':
        return this.services.router.finishFlow(planPurchaseFlow, 'done')
      case 'otherPayment':
        if (this.bloc.pendingPurchase) return this.finishPendingPurchase()
        return notices.showOutcome(result, purchase)
      case 'untraceable':
      case 'notStored':
        return notices.showOutcome(result, purchase)
      case 'cardRefused':
        return this.#offerOtherCard()
      case 'notPaid':
        return void (await feedback.dialog(NoticeDialog, texts.notPaid))
      case 'paidMore':
        await notices.showPaidTwice()
        return this.#showSuccess()
      case 'paid':
        return this.#showSuccess()
      default:
        return this.#showRefusal(result.refusal)
    }
  }

  async #askForCard(cardId: string | undefined): Promise<void> {
    if (await this.services.cardPrompt.show(this.#cardPurpose(cardId), cardId)) await this.#payWithNewCard(cardId)
  }

  /** Offers to repeat the confirmed purchase after the user has replaced the payment card `cardId`. */
  async #payWithNewCard(cardId: string | undefined): Promise<void> {
    const isSamePrice = await this.#reloadCards()
    const { card } = this.bloc.state.value
    // Don't pay with a new card that expires soon: the app would ask for yet another card, in an endless loop. Also
    // don't pay if the user had no card before, because then they haven't confirmed the purchase yet.
    if (isSamePrice === undefined || cardId === undefined || !card || card.isNearlyExpired) return
    if (!isSamePrice || (await this.#confirmNewCard(card))) await this.#confirmAgain(isSamePrice)
  }

  /**
   * Names the card before it's charged. It may not be the one that the user has just entered: the server lists new cards
   * late, and another phone may have added one, too.
   */
  async #confirmNewCard(card: CardModel): Promise<boolean> {
    const { total = 0, currencyCode } = this.bloc.receipt.value.data ?? {}
    if (total === 0) return true
    const { title, action } = paymentTexts.payWith
    const question = {
      title: title(formatMoney(total, currencyCode), getPaymentCardName(card)),
      message: texts.notChargedYet,
      action,
    }
    return (await this.services.feedback.dialog(ConfirmationDialog, question)) === true
  }

  /** Repeats the confirmed purchase with the same payment card, unless it was replaced on another phone. */
  async #payWithSameCard(cardId: string | undefined): Promise<void> {
    const isSamePrice = await this.#reloadCards()
    const { card } = this.bloc.state.value
    if (isSamePrice === undefined) return
    if (card?.cardId === cardId) await this.#confirmAgain(isSamePrice)
    else this.services.feedback.showMessage(texts.cardReplaced, { type: 'error' })
  }

  async #confirmAgain(isSamePrice: boolean): Promise<void> {
    if (isSamePrice) await this.confirm()
    else this.services.feedback.showMessage(texts.priceChanged, { type: 'error' })
  }

  async #offerOtherCard(): Promise<void> {
    const { card } = this.bloc.state.value
    const choice = await this.services.router.push(paymentErrorRoute, { card })
    if (choice) this.services.analytics.trackRefusedCard(this.args, choice)
    if (choice === 'tryAgain') await this.#payWithSameCard(card?.cardId)
    if (choice !== 'paymentUpdate') return
    const args = { cardId: card?.cardId, purpose: this.#cardPurpose(card?.cardId) }
    if ((await this.services.router.push(paymentCardFormRoute, args)) === 'success')
      await this.#payWithNewCard(card?.cardId)
  }

  async #showRefusal(error: unknown): Promise<void> {
    const reason = getPromoCodeErrorCode(error)
    AppLogger.w(`The purchase failed: ${error}`)
    // Any error other than a refusal by the server happens before the order is sent. So nothing was charged.
    if (!isRequestRefusedByServer(error))
      return this.services.feedback.showMessage(texts.notOrdered, { type: 'error', force: true })
    if (reason && reason !== 'delayedApplying') {
      return this.services.feedback.showMessage(texts.promoCodeError[reason], { type: 'error' })
    }
    await this.services.feedback.dialog(NoticeDialog, texts.paymentFailed)
  }

  #close(): void {
    this.#hasEnded = true
    this.services.router.finishFlow(planPurchaseFlow, 'done')
  }

  async #showSuccess(): Promise<void> {
    const { args, bloc } = this
    const { router, feedback } = this.services
    const { data: price } = bloc.receipt.value
    const { packageCount } = bloc.state.value
    const showBought = (message: string) =>
      feedback.showMessage(message, { type: 'successful', staysForFullTime: true })
    switch (args.kind) {
      case 'plan': {
        const [camera] = args.cameras
        if (args.featureExtensionAction === 'suspend')
          feedback.showMessage(texts.liveViewRemoved(camera?.name ?? ''), { type: 'info', force: true })
        if (this.showsSchedule) {
          await bloc.showConfirmed()
          // If the purchase started on the page of the device's plan or in a larger flow, such as onboarding, the
          // user returns there.
          const endsHere = router.paths.includes(cameraPlanInfoRoute.path) || isPurchaseDuringOnboarding(router)
          const isNew = args.cameraPlanAction === 'subscribe'
          if (isNew) this.services.analytics.trackPlanReceipt(args, 'Completed')
          if (endsHere || isNew) return router.finishFlow(planPurchaseFlow, endsHere ? 'done' : 'setUp')
        }
        return price && router.replace(subscriptionResultRoute, { receipt: args, price })
      }
      case 'liveView': {
        const isNew = args.liveViewAction === 'activation'
        showBought(texts[isNew ? 'liveViewBought' : 'minutesBought'](args.camera.name))
        // Opens the list of cameras, where live view can be tried, unless the purchase is a step of another flow.
        if (isNew && args.openingSource === 'planInfo' && !isPurchaseDuringOnboarding(router))
          return router.navigate(camerasRoute, 'showAfterLiveViewActivationPage')
        break
      }
      case 'package':
        showBought(texts.packagesBought(packageCount * videosPerPackage))
    }
    router.finishFlow(planPurchaseFlow, 'done')
  }

  /**
   * Reloads the payment cards and the price. Resolves to whether the price is unchanged, or to undefined if it couldn't
   * be loaded or the user has stopped waiting.
   */
  #reloadCards(): Promise<boolean | undefined> {
    return this.services.feedback.whileLoading(this.bloc.reloadCards()).catch(() => undefined)
  }
}

/** The outcome of a payment. Undefined if nothing was sent, or the outcome is still open. */
function outcomeOf(result: PaymentAttemptResult): FinalPurchaseResult['outcome'] | undefined {
  switch (result) {
    case 'notAgreed':
    case 'noCard':
    case 'priceChanged':
    case 'agreed':
      return undefined
    case 'cardRefused':
    case 'cardExpires':
      return 'refused'
    default:
      if (typeof result === 'string') return result
      // `cancelled`: the user has signed out before the server answered, so it isn't known yet whether the payment
      // was successful. The app finds this out after the next sign-in.
      return AppFailure.from(result.refusal).kind === 'cancelled' ? undefined : 'refused'
  }
}
