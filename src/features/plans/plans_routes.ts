import type { ItemType, ReceiptData } from '../../domain/plans/receipt'
import { defineRoute } from '../../kernel/route'
import type { Router } from '../../kernel/router'
import type { MultiPageFlow } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../models/camera/camera_plan_model'
import type { CardModel } from '../../models/plans/payment_card_model'
import type { PlanCardModel } from '../../models/plans/plan_card'

/**
 * The pages of a purchase, from the choice of a plan to its payment. When the purchase is done, all of these pages
 * close.
 */
export const planPurchaseFlow: MultiPageFlow = { name: 'purchase' }

/**
 * `setUp`: the user wants to continue with the other setup steps of a new camera. The page's result is undefined if
 * the user leaves before paying.
 */
export type PlanPurchasePageResult = 'done' | 'setUp'

/**
 * Whether the purchase is part of another flow, such as onboarding. If so, it's for one device only, and the user
 * returns to the other flow afterwards.
 */
export const isPurchaseDuringOnboarding = ({ pages }: Pick<Router, 'pages'>): boolean =>
  pages.value.some(({ flow }) => flow !== undefined && flow.flow !== planPurchaseFlow)

/** What the user does with a device's plan. Also determines the names of analytics events. */
export type CameraPlanActions =
  /**
   * The device has no plan, and the user chooses one: from the device's card (`subscribe`), or from the page about
   * the device's plan (`profileCameraSubscription`).
   */
  | 'subscribe'
  | 'profileCameraSubscription'
  /** Change the plan on the page about the device's plan. */
  | 'update'
  /** Change to a larger plan: from the device's card (`upgrade`), or from anywhere else (`upgradeFromElsewhere`). */
  | 'upgrade'
  | 'upgradeFromElsewhere'
  /** Keep a plan that is about to pause. */
  | 'renew'
  /** Resume a paused plan. */
  | 'reactivateSuspended'
  /** Choose the plan that follows a pause. */
  | 'changeSuspendedPlan'
  /** Make sure that there is a valid payment card, before something else is bought. */
  | 'checkCard'

/** Where the user requested a photo or video that the plan doesn't include. */
export type OnDemandPurchaseSource = 'deviceCard' | 'mediaDetailsPage'

export interface CameraPlanActionsPageArgs {
  readonly camera: AppCameraModel
  readonly action: CameraPlanActions
  /** A plan that is chosen already: the price overview opens immediately. */
  readonly planCard?: PlanCardModel | undefined
  readonly source?: OnDemandPurchaseSource | undefined
}

/**
 * Entry point for choosing, changing or renewing a device's plan. Finds a valid payment card, or asks for one. Then
 * opens the page for the action. This route itself only shows dialogs. Resolves to `done` if the action is completed.
 */
export const planChangeRoute = defineRoute<CameraPlanActionsPageArgs, PlanPurchasePageResult>(
  '/camera_plan_actions',
  () => import('./plan_actions/camera_plan_actions_page'),
  { enter: 'none', isTransparent: true, flow: planPurchaseFlow },
)

/** What a payment card is needed for. Determines the names of analytics events. */
export interface PaymentCardPurpose {
  readonly action: CameraPlanActions | 'loginCardExpire'
  readonly camera?: AppCameraModel | undefined
  readonly source?: OnDemandPurchaseSource | undefined
}

export interface AddCardPageArgs {
  /** ID of the payment card to replace. Undefined to add a new payment card. */
  readonly cardId?: string | undefined
  /** Undefined if the user only manages their payment cards. */
  readonly purpose?: PaymentCardPurpose | undefined
}

export type AddCardResult = 'success' | 'cancel'

export interface PlanLimitExceededPageArgs {
  readonly camera: AppCameraModel
  readonly itemType: ItemType
  readonly source: OnDemandPurchaseSource
}

/**
 * How to repeat the request that exceeded the plan's limit. `again`: without changes. `forced`: the request also buys
 * the photo or video.
 */
export type PlanLimitExceededPageResult = 'again' | 'forced'

/** Offers more photos or videos after a request has exceeded the plan. */
export const planLimitExceededRoute = defineRoute<PlanLimitExceededPageArgs, PlanLimitExceededPageResult>(
  '/beyond_plan',
  () => import('./plan_limit/plan_limit_exceeded_page'),
  { enter: 'none', isTransparent: true },
)

/** Shows the server's form for payment cards. No result if the user goes back. */
export const paymentCardFormRoute = defineRoute<AddCardPageArgs, AddCardResult>(
  '/addCard',
  () => import('./cards/add_card_page'),
)

export interface PaymentErrorPageArgs {
  /** The payment card that the bank has refused. */
  readonly card: CardModel | undefined
}

export type PaymentErrorPageResult = 'paymentUpdate' | 'tryAgain'

/** Lets the user retry or replace a payment card that the bank has refused. */
export const paymentErrorRoute = defineRoute<PaymentErrorPageArgs, PaymentErrorPageResult>(
  '/payment_error',
  () => import('./receipt/payment_error_page'),
)

/** Blocks the app until an unpaid bill is paid. */
export const unpaidBillRoute = defineRoute('/billing_banner', () => import('./unpaid_bills/billing_banner_page'))

/** The user's devices with their plans and prices. */
export const plansRoute = defineRoute('/plans', () => import('./overview/plans_page'))

export interface CameraPlanInfoPageArgs {
  readonly camera: AppCameraModel
}

/** A device's plan, with all actions for it. */
export const cameraPlanInfoRoute = defineRoute<CameraPlanInfoPageArgs>(
  '/camera_plan_info',
  () => import('./device_plan/camera_plan_info_page'),
)

/** Explains that a plan can't be changed until its last charge is paid. */
export const unpaidPlanRoute = defineRoute<CameraPlanInfoPageArgs>(
  '/processing-payment-error',
  () => import('./device_plan/processing_payment_error_page'),
)

export interface AvailablePlansPageArguments {
  readonly camera: AppCameraModel
  readonly action: CameraPlanActions
  /** The device's current plan. Without one, the whole catalog is offered. */
  readonly activeCameraPlan?: CameraPlanModel | undefined
  /** Runs after a plan is chosen, before its price is shown. Resolves to whether to continue. */
  readonly prepare?: (() => Promise<boolean>) | undefined
}

export const availablePlansRoute = defineRoute<AvailablePlansPageArguments, PlanPurchasePageResult>(
  '/available_plans',
  () => import('./choice/available_plans_page'),
  { flow: planPurchaseFlow },
)

export interface UnlimitedPlanPromoPageArgs {
  /** The unlimited plan that the user is about to leave. */
  readonly card: PlanCardModel
  /** Arguments of the page that opens if the user continues. */
  readonly plans: AvailablePlansPageArguments
}

export const unlimitedPlanPromoRoute = defineRoute<UnlimitedPlanPromoPageArgs, PlanPurchasePageResult>(
  '/unlimited-plan-promo',
  () => import('./choice/unlimited_plan_promo_page'),
)

export interface PlanInfoArgs {
  readonly card: PlanCardModel
  readonly camera: AppCameraModel
}

/** Lists everything that a plan includes. */
export const planInfoRoute = defineRoute<PlanInfoArgs>('/plan_info', () => import('./choice/plan_info_page'))

/** Whether a plan purchase adds or removes live view. */
export type FeatureExtensionAction = 'enable' | 'suspend'

export interface SubscriptionReceiptArgumentsModel {
  readonly kind: 'plan'
  readonly plan: PlanCardModel
  /** One device, or all devices of a bundle. */
  readonly cameras: readonly AppCameraModel[]
  readonly cameraPlanAction: CameraPlanActions
  readonly currentPlan?: CameraPlanModel | undefined
  readonly featureExtensionAction?: FeatureExtensionAction | undefined
}

type LiveViewActionType = 'renewWhenLeft10minutes' | 'renewWhenLeft5minutes' | 'renewWhenOutOfMinutes' | 'activation'

export interface LiveViewReceiptArgumentsModel {
  readonly kind: 'liveView'
  readonly camera: AppCameraModel
  readonly liveViewAction: LiveViewActionType
  readonly openingSource: 'liveView' | 'homePage' | 'planInfo'
}

/** Arguments for buying 30 additional videos, which all of the user's cameras can use. */
interface AddPackageReceiptArgumentsModel {
  readonly kind: 'package'
  readonly camera: AppCameraModel
  readonly itemType: ItemType
  readonly purchaseSource?: OnDemandPurchaseSource | undefined
}

/**
 * Arguments for accepting the price of one photo or video beyond the plan's limit. The previous page then repeats the
 * request, which charges the user.
 */
interface AddItemReceiptArgumentsModel {
  readonly kind: 'item'
  readonly camera: AppCameraModel
  readonly itemType: ItemType
  readonly purchaseSource?: OnDemandPurchaseSource | undefined
}

export type ReceiptArgumentsModel =
  | SubscriptionReceiptArgumentsModel
  | LiveViewReceiptArgumentsModel
  | AddPackageReceiptArgumentsModel
  | AddItemReceiptArgumentsModel

/** Shows what a purchase costs, now and later, with the button to pay. */
export const subscriptionReceiptRoute = defineRoute<ReceiptArgumentsModel, PlanPurchasePageResult>(
  '/subscription_receipt',
  () => import('./receipt/subscription_receipt_page'),
  { flow: planPurchaseFlow },
)

export interface LiveViewActivationPageArgs {
  /** What the user is about to buy: a new plan, to which they can add live view, or live view alone. */
  readonly receipt: SubscriptionReceiptArgumentsModel | LiveViewReceiptArgumentsModel
}

/**
 * Offers live view, either together with a new plan or for a device that already has a plan. In the second case, the
 * page closes without a result if the user declines.
 */
export const liveViewActivationRoute = defineRoute<LiveViewActivationPageArgs, PlanPurchasePageResult>(
  '/live_view_activation',
  () => import('./choice/live_view_activation_page'),
  { flow: planPurchaseFlow },
)

export interface SubscriptionResultPageArguments {
  readonly receipt: SubscriptionReceiptArgumentsModel
  /** The price overview that the user has agreed to. */
  readonly price: ReceiptData
}

export const subscriptionResultRoute = defineRoute<SubscriptionResultPageArguments, PlanPurchasePageResult>(
  '/subscription_result',
  () => import('./receipt/subscription_result_page'),
  { flow: planPurchaseFlow },
)

export interface BundleConfigPageArguments {
  readonly plan: PlanCardModel
  readonly camera: AppCameraModel
}

export const chooseDevicesForBundleRoute = defineRoute<BundleConfigPageArguments, PlanPurchasePageResult>(
  '/bundle_config',
  () => import('./choice/bundle_config_page'),
  { flow: planPurchaseFlow },
)

export interface PromoCodeFlowPageArgs {
  readonly camera: AppCameraModel
  readonly plan: CameraPlanModel
}

/** Redeems a promo code for the device's current plan. */
export const promoCodeFlowRoute = defineRoute<PromoCodeFlowPageArgs>(
  '/promo_code_flow_page',
  () => import('./promo_code/promo_code_flow_page'),
  { enter: 'none', isTransparent: true },
)

export interface PromoCodeResultPageArgs extends PromoCodeFlowPageArgs {
  /** Describes the benefit of the code in a sentence. */
  readonly benefit: string
}

/** Confirms that a promo code was redeemed. */
export const promoCodeResultRoute = defineRoute<PromoCodeResultPageArgs>(
  '/promo_code_result',
  () => import('./promo_code/promo_code_result_page'),
)

export interface PlanPausePageArgs {
  readonly camera: AppCameraModel
  readonly plan: CameraPlanModel
}

/** Pauses a plan, or changes its current pause. A pause lasts some months, or until the user resumes the plan. */
export const planPauseRoute = defineRoute<PlanPausePageArgs, 'paused'>('/suspend', () => import('./pause/suspend_page'))

/**
 * The page for removing a device. It shows what will be lost, and alternatives. Resolves to `removed` if the device
 * was removed.
 */
export const deviceRemovalFromAccountRoute = defineRoute<CameraPlanInfoPageArgs, 'removed'>(
  '/remove_camera',
  () => import('./removal/remove_camera_page'),
)

export type OffboardActionType = 'deviceRemoval' | 'deviceSuspension'

export interface OffboardingSurveyPageArgs {
  readonly camera: AppCameraModel
  readonly action: OffboardActionType
}

/**
 * Asks why the device is removed or its plan paused. Resolves to the code of the reason, or undefined if the user skips
 * it.
 */
export const offboardingSurveyRoute = defineRoute<OffboardingSurveyPageArgs, number>(
  '/offboarding_survey',
  () => import('./removal/offboarding_survey_page'),
)
