import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import type { AnalyticsProperties } from '../../../diagnostics/product_analytics'
import { LiveViewAnalyticsUseCase } from '../../../domain/live_view/live_view_analytics'
import {
  type AddPaymentCardAnalyticsStep,
  type PlanPurchaseAnalyticsStep,
  type PlanPurchaseForAnalytics,
  PurchaseAnalyticsReporterRegistry,
} from '../../../domain/plans/purchase_reporters'
import { provideWhileSignedIn } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceBrandName, deviceKindName } from '../../../models/camera/device_kind'
import type { PlanFeatureModel } from '../../../models/plans/basic_camera_plan_model'
import type { PlanCardModel } from '../../../models/plans/plan_card'
import type {
  CameraPlanActions,
  OnDemandPurchaseSource,
  PaymentCardPurpose,
  PaymentErrorPageResult,
  ReceiptArgumentsModel,
  SubscriptionReceiptArgumentsModel,
} from '../plans_routes'
import { hasLiveViewAfterPurchase } from '../receipt/has_live_view_after_purchase'
import { getPaymentCardChangeEventNames, getPaymentCardPromptEventNames } from './payment_card_events'
import {
  getLiveViewPurchaseEventName,
  getMemoryCardFormattingEventName,
  getPlanPurchaseEventGroup,
  getPlanPurchaseEventName,
} from './plan_events'

const deviceProperties = (camera: AppCameraModel | undefined) => ({
  'IMEI Number': camera?.imei ?? '',
  'Device Type': deviceKindName(camera?.model),
})

const sources = { deviceCard: 'Device Card', mediaDetailsPage: 'Gallery Detail Page' } as const

interface TrackedAction {
  readonly camera: AppCameraModel | undefined
  readonly action: CameraPlanActions
}

export type ReceiptPageEvent = 'Cancel' | 'Confirm' | 'Success' | 'Failed'

/** Tracks what users do with plans and payments. */
export class PlanAnalytics {
  static readonly provided = provideWhileSignedIn(
    get =>
      new PlanAnalytics(get(AnalyticsUseCase), get(LiveViewAnalyticsUseCase), get(PurchaseAnalyticsReporterRegistry)),
  )

  constructor(
    private readonly analytics: Pick<AnalyticsUseCase, 'track' | 'trackForPush'>,
    private readonly liveView: Pick<LiveViewAnalyticsUseCase, 'track'>,
    private readonly purchases: Pick<PurchaseAnalyticsReporterRegistry, 'reporter'>,
  ) {}

  track(name: string, camera: AppCameraModel | undefined, own: AnalyticsProperties = {}): void {
    this.analytics.track(name, { ...deviceProperties(camera), ...own })
  }

  /**
   * Tracks an action on the page of a device's plan. The event's property `Source` tells that it comes from this
   * page.
   */
  trackOnPlan(name: string, camera: AppCameraModel | undefined, own: AnalyticsProperties = {}): void {
    this.analytics.track(name, { ...deviceProperties(camera), Source: 'Device Subscription', ...own })
  }

  /** Tracks whether live view was added to an existing plan or skipped. */
  trackLiveViewOffer(hasLiveView: boolean): void {
    this.purchases.reporter?.reportStep('Offer', { hasLiveView })
  }

  trackLiveView(name: string, camera: AppCameraModel, own?: AnalyticsProperties): void {
    this.liveView.track(name, camera, own)
  }

  trackLiveViewChange(camera: AppCameraModel, { price }: PlanFeatureModel, isKept: boolean): void {
    this.trackLiveView(isKept ? 'Live View Suspend_Cancel' : 'Live View Suspend_confirm_popup', camera)
    this.trackForPush(isKept ? 'live_view_added' : 'live_view_cancelled', {
      camera_brand: deviceBrandName(camera.model),
      camera_model: camera.modelName ?? '',
      camera_imei: camera.imei,
      ...(isKept && { data_plan_amount: price }),
    })
  }

  trackForPush(name: string, own?: AnalyticsProperties): void {
    void this.analytics.trackForPush(name, own)
  }

  trackStep(
    { camera, action }: TrackedAction,
    step: PlanPurchaseAnalyticsStep,
    choice: PlanPurchaseForAnalytics = {},
  ): void {
    const isResumed = action === 'reactivateSuspended'
    if (this.purchases.reporter?.reportStep(step, { ...choice, isResumed }) || step === 'Promocode_Remove') return
    const group = getPlanPurchaseEventGroup(action)
    // Some actions have no event names of their own. If the user enters a promo code during such an action, track the
    // same events as for redeeming a code for the current plan.
    if (!group && (step === 'Promocode_Apply' || step === 'Promocode_Cancel'))
      this.analytics.track(`Profile_Plan_Device_Redeem Promo Code_${step.slice('Promocode_'.length)}`)
    if (!group) return
    // When the user changes a plan, an earlier event has already tracked whether they want live view.
    if (step === 'Offer' && (group === 'update' || group === 'upgrade')) return
    const isCodeResult = step === 'Promocode_Success' || step === 'Promocode_Failed'
    if (isCodeResult && group !== 'update' && group !== 'profileCameraSubscription') return
    const name = getPlanPurchaseEventName(group, step, choice)
    const plan = choice.card?.displayName ?? ''
    const isChoice = /^(Monthly|Yearly)/.test(step)
    switch (group) {
      case 'subscribe':
        this.track(name, camera, isChoice || step === 'Next' ? { 'Plan Name': plan } : {})
        break
      case 'upgrade':
        this.track(name, camera, { Source: 'Upgrade Plan', ...(choice.card && { 'Plan Name': plan }) })
        break
      default: {
        const recurring = {
          Recurring: choice.card?.duration === 'annual' ? 'Yearly' : 'Monthly',
          'Plan Selected': plan,
        }
        this.trackOnPlan(name, camera, isChoice ? { 'Plan Name': plan } : step === 'Back' ? {} : recurring)
      }
    }
  }

  trackTab({ camera, action }: TrackedAction, period: 'Monthly' | 'Yearly'): void {
    if (action === 'upgrade') this.trackStep({ camera, action }, period)
    else this.purchases.reporter?.reportStep(`${period} Tab`, {})
  }

  trackCard(
    purpose: PaymentCardPurpose | undefined,
    cardId: string | undefined,
    step: AddPaymentCardAnalyticsStep,
  ): void {
    if (!purpose) {
      for (const name of getPaymentCardChangeEventNames(cardId, step)) {
        this.analytics.track(name, name.endsWith('Failed') ? { Source: 'Edit Card' } : {})
      }
      return
    }
    if (this.purchases.reporter?.reportCard(step, cardId === undefined)) return
    for (const name of getPaymentCardPromptEventNames(purpose, cardId, step)) {
      if (purpose.action === 'subscribe') this.analytics.track(name, deviceProperties(purpose.camera))
      else if (purpose.action === 'checkCard' || purpose.action === 'loginCardExpire') this.trackPurchase(name, purpose)
      else {
        const isUpgrade = purpose.action === 'upgrade' || purpose.action === 'upgradeFromElsewhere'
        const source = isUpgrade ? 'Upgrade Plan' : 'Device Subscription'
        this.analytics.track(name, { ...deviceProperties(purpose.camera), Source: source })
      }
    }
  }

  /** Tracks purchases of photos and videos that the plan doesn't include. */
  trackPurchase(
    name: string,
    {
      camera,
      source,
    }: { readonly camera?: AppCameraModel | undefined; readonly source?: OnDemandPurchaseSource | undefined },
    own: AnalyticsProperties = {},
  ): void {
    this.analytics.track(name, {
      ...deviceProperties(camera),
      'IMEI Number': camera?.imei || 'unknown',
      Source: source ? sources[source] : 'Login',
      ...own,
    })
  }

  /** Sends the analytics event for a step of a plan purchase, from the price overview to the result. */
  trackPlanReceipt(
    args: SubscriptionReceiptArgumentsModel,
    step: PlanPurchaseAnalyticsStep,
    isCodeAccepted?: boolean,
  ): void {
    const { plan: card, cameras, cameraPlanAction: action } = args
    this.trackStep({ camera: cameras[0], action }, step, {
      card,
      hasLiveView: hasLiveViewAfterPurchase(args),
      isCodeAccepted,
    })
  }

  /** Tracks what the user does when the price couldn't be loaded or the purchase isn't allowed. */
  trackWithoutPrice(args: ReceiptArgumentsModel, step: 'Cancel' | 'Try Again', isNotAllowed: boolean): void {
    if (args.kind !== 'plan') return
    const { cameras, plan: card, cameraPlanAction } = args
    if (isNotAllowed) {
      this.trackStep({ camera: cameras[0], action: 'upgrade' }, 'Upgrade Inprogress_Cancel', { card })
      return
    }
    const hasLiveView = hasLiveViewAfterPurchase(args)
    if (this.purchases.reporter?.reportStep(`Load Receipt Error_${step}`, { card, hasLiveView })) return
    if (cameraPlanAction === 'subscribe') {
      const choice = hasLiveView ? ' and Live view Selected' : '_with Live view not Selected'
      this.track(`Subscribe to Plan_Subscription${choice}_Load Receipt Error_${step}`, cameras[0])
    }
  }

  /** Tracks what users tap when onboarding reminds them of the unlimited plan's benefits. */
  trackReminder(step: 'Keep This Plan' | 'Continue to Switch' | 'Continue to Switch_Back', card: PlanCardModel): void {
    this.purchases.reporter?.reportStep(step, { card })
  }

  /**
   * Tracks what the user does after the bank has refused a payment card. Only tracked in flows that have their own
   * purchase events, such as onboarding.
   */
  trackRefusedCard(args: ReceiptArgumentsModel, choice: PaymentErrorPageResult): void {
    const plan =
      args.kind === 'plan' ? { card: args.plan, hasLiveView: hasLiveViewAfterPurchase(args) } : { hasLiveView: true }
    this.purchases.reporter?.reportStep(choice === 'tryAgain' ? 'Failed_Try Again' : 'Failed_Update Card', plan)
  }

  trackFormatting(args: SubscriptionReceiptArgumentsModel, answer?: 'Yes' | 'No'): void {
    if (args.cameraPlanAction !== 'subscribe') return
    this.track(getMemoryCardFormattingEventName(args.plan, hasLiveViewAfterPurchase(args), answer), args.cameras[0])
  }

  trackReceipt(args: ReceiptArgumentsModel, step: ReceiptPageEvent, packageCount = 1): void {
    switch (args.kind) {
      case 'plan': {
        const { plan: card, cameras, currentPlan } = args
        const [camera] = cameras
        this.trackPlanReceipt(args, step)
        if (args.featureExtensionAction === 'suspend' && camera && (step === 'Confirm' || step === 'Success'))
          this.trackLiveView(`Live View Suspend_${step.toLowerCase()}`, camera)
        if (step !== 'Success') return
        const imei = cameras.map(({ id }) => id).join()
        const name = currentPlan || args.cameraPlanAction === 'update' ? 'data_plan_updated' : 'data_plan_added'
        this.trackOnPlan(name, camera, { imei, plan_id: String(card.id) })
        break
      }
      case 'liveView': {
        if (this.purchases.reporter?.reportStep(step, { hasLiveView: true })) return
        const name = getLiveViewPurchaseEventName(args, step)
        if (name) this.trackLiveView(name, args.camera)
        return
      }
      default: {
        const { kind, itemType, camera, purchaseSource: source } = args
        const isTracked = itemType === 'odVideo' || itemType === 'hqVideo'
        if (!isTracked || step === 'Failed' || (kind === 'item' && step === 'Success')) return
        const [start, gap] =
          itemType === 'odVideo' ? ['Ondemand_Video_Purchase', ' '] : ['HD Video Download_Purchase', '_']
        const name = kind === 'item' ? `${start} 1 Video_${step}` : `${start}${gap}Package_${step}`
        const count = kind === 'package' && step !== 'Cancel' ? { 'Package Count': String(packageCount) } : {}
        this.trackPurchase(name, { camera, source }, count)
      }
    }
  }
}
