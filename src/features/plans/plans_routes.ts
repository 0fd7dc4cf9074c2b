import type { ItemType, ReceiptData } from '../../domain/plans/receipt'
import { route } from '../../kernel/route'
import type { Router } from '../../kernel/router'
import type { Flow } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../models/camera/camera_plan_model'
import type { CardModel } from '../../models/plans/card_model'
import type { PlanCardModel } from '../../models/plans/plan_card'

/** The way from a wish to "paid". Whatever page it begins on, all of it goes when it is done. */
export const purchaseFlow: Flow = { name: 'purchase' }

/** Undefined when the user has left before. With `setUp` they want to go on with what else a new camera lacks. */
export type PurchaseResult = 'done' | 'setUp'

/** Whether a purchase is a step of a longer way: it's for one device then, and ends where it began. */
export const isStep = ({ pages }: Pick<Router, 'pages'>): boolean =>
  pages.value.some(({ flow }) => flow !== undefined && flow.flow !== purchaseFlow)

/** What is wanted of a device's plan, and so how it is called in reports. */
export type CameraPlanActions =
  /** A plan for a device that has none: from its card, or from its plan's page. */
  | 'subscribe'
  | 'profileCameraSubscription'
  /** Another plan: from its plan's page, or because the present one isn't enough. */
  | 'update'
  | 'upgrade'
  /** Keeping a plan that is about to end. */
  | 'renew'
  /** Taking up a paused one. */
  | 'reactivateSuspended'
  /** What a paused one goes on with. */
  | 'changeSuspendedPlan'
  /** A card that can be charged, before something else is bought with it. */
  | 'checkCard'

/** Where somebody wanted a photo or video that the plan doesn't have. */
export type OnDemandPurchaseSource = 'deviceCard' | 'mediaDetailsPage'

export interface CameraPlanActionsPageArgs {
  readonly camera: AppCameraModel
  readonly action: CameraPlanActions
  /** Chosen already: the way goes straight to its price. */
  readonly planCard?: PlanCardModel | undefined
  readonly source?: OnDemandPurchaseSource | undefined
}

/**
 * The door for everyone who wants a device's plan changed: it finds the card that pays, asks for one if need be, and leads
 * to what the action needs. Nothing of it is seen but its questions. Gives `done` when it is.
 */
export const cameraPlanActionsRoute = route<CameraPlanActionsPageArgs, PurchaseResult>(
  '/camera_plan_actions',
  () => import('./door/camera_plan_actions_page'),
  { enter: 'none', isSeeThrough: true, flow: purchaseFlow },
)

/** What a card is asked for, by which reports tell one card from another. */
export interface CardNeed {
  readonly action: CameraPlanActions | 'loginCardExpire'
  readonly camera?: AppCameraModel | undefined
  readonly source?: OnDemandPurchaseSource | undefined
}

export interface AddCardPageArgs {
  /** The card that the new one takes the place of. */
  readonly cardId?: string | undefined
  /** Missing where the user only looks after their card. */
  readonly need?: CardNeed | undefined
}

export type AddCardResult = 'success' | 'cancel'

export interface BeyondPlanPageArgs {
  readonly camera: AppCameraModel
  readonly itemType: ItemType
  readonly source: OnDemandPurchaseSource
}

/** How to ask anew for what the plan had nothing left for. `forced` buys it. */
export type BeyondPlanResult = 'again' | 'forced'

/** For whoever wanted a photo or a video and heard that the plan's are used up. Offers more of them. */
export const beyondPlanRoute = route<BeyondPlanPageArgs, BeyondPlanResult>(
  '/beyond_plan',
  () => import('./beyond_plan/beyond_plan_page'),
  { enter: 'none', isSeeThrough: true },
)

/** The cloud's form for a payment card. Without a result the user has gone back. */
export const addCardRoute = route<AddCardPageArgs, AddCardResult>('/addCard', () => import('./cards/add_card_page'))

export interface PaymentErrorPageArgs {
  /** The one that was refused. */
  readonly card: CardModel | undefined
}

export type PaymentErrorPageResult = 'paymentUpdate' | 'tryAgain'

/** The bank has refused a card. */
export const paymentErrorRoute = route<PaymentErrorPageArgs, PaymentErrorPageResult>(
  '/payment_error',
  () => import('./receipt/payment_error_page'),
)

/** Stands before all else until an unpaid bill is paid. */
export const billingBannerRoute = route('/billing_banner', () => import('./arrears/billing_banner_page'))

/** All devices with what they cost. */
export const plansRoute = route('/plans', () => import('./overview/plans_page'))

export interface CameraPlanInfoPageArgs {
  readonly camera: AppCameraModel
}

/** One device's plan, and all that can be done with it. */
export const cameraPlanInfoRoute = route<CameraPlanInfoPageArgs>(
  '/camera_plan_info',
  () => import('./device_plan/camera_plan_info_page'),
)

/** Why a plan can't be changed while its last charge is owed. */
export const processingPaymentErrorRoute = route<CameraPlanInfoPageArgs>(
  '/processing-payment-error',
  () => import('./device_plan/processing_payment_error_page'),
)

export interface AvailablePlansPageArguments {
  readonly camera: AppCameraModel
  readonly action: CameraPlanActions
  /** What the device has; without it the whole catalogue is offered. */
  readonly activeCameraPlan?: CameraPlanModel | undefined
  /** What has to be done once a plan is chosen, before its price is told. Says whether it is. */
  readonly prepare?: (() => Promise<boolean>) | undefined
}

export const availablePlansRoute = route<AvailablePlansPageArguments, PurchaseResult>(
  '/available_plans',
  () => import('./choice/available_plans_page'),
  { flow: purchaseFlow },
)

export interface UnlimitedPlanPromoPageArgs {
  /** The unlimited plan that somebody is about to give up. */
  readonly card: PlanCardModel
  /** What they choose among if they go on. */
  readonly plans: AvailablePlansPageArguments
}

export const unlimitedPlanPromoRoute = route<UnlimitedPlanPromoPageArgs, PurchaseResult>(
  '/unlimited-plan-promo',
  () => import('./choice/unlimited_plan_promo_page'),
)

export interface PlanInfoArgs {
  readonly card: PlanCardModel
  readonly camera: AppCameraModel
}

/** All that one plan includes. */
export const planInfoRoute = route<PlanInfoArgs>('/plan_info', () => import('./choice/plan_info_page'))

/** Live view bought with a plan, or given up with it. */
export type FeatureExtensionAction = 'enable' | 'suspend'

export interface SubscriptionReceiptArgumentsModel {
  readonly kind: 'plan'
  readonly plan: PlanCardModel
  /** One, or all of a bundle. */
  readonly cameras: readonly AppCameraModel[]
  readonly cameraPlanAction: CameraPlanActions
  /** What the device had until now. */
  readonly present?: CameraPlanModel | undefined
  readonly featureExtensionAction?: FeatureExtensionAction | undefined
}

type LiveViewActionType = 'renewWhenLeft10minutes' | 'renewWhenLeft5minutes' | 'renewWhenOutOfMinutes' | 'activation'

export interface LiveViewReceiptArgumentsModel {
  readonly kind: 'liveView'
  readonly camera: AppCameraModel
  readonly liveViewAction: LiveViewActionType
  readonly openingSource: 'liveView' | 'homePage' | 'planInfo'
}

/** Videos in packs of thirty, for all of the user's cameras. */
interface AddPackageReceiptArgumentsModel {
  readonly kind: 'package'
  readonly camera: AppCameraModel
  readonly itemType: ItemType
  readonly purchaseSource?: OnDemandPurchaseSource | undefined
}

/** One photo or video. Who has opened the receipt asks for it anew once its price is agreed to. */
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

/** What something costs, now and later, and the button that buys it. */
export const subscriptionReceiptRoute = route<ReceiptArgumentsModel, PurchaseResult>(
  '/subscription_receipt',
  () => import('./receipt/subscription_receipt_page'),
  { flow: purchaseFlow },
)

export interface LiveViewActivationPageArgs {
  /** Of a new plan that live view can come with, or of live view alone for a device that has its plan. */
  readonly receipt: SubscriptionReceiptArgumentsModel | LiveViewReceiptArgumentsModel
}

/** Offers live view before it is paid. Without a result the user doesn't want it now. */
export const liveViewActivationRoute = route<LiveViewActivationPageArgs, PurchaseResult>(
  '/live_view_activation',
  () => import('./choice/live_view_activation_page'),
  { flow: purchaseFlow },
)

export interface SubscriptionResultPageArguments {
  readonly receipt: SubscriptionReceiptArgumentsModel
  /** As the user has agreed to it. */
  readonly price: ReceiptData
}

export const subscriptionResultRoute = route<SubscriptionResultPageArguments, PurchaseResult>(
  '/subscription_result',
  () => import('./receipt/subscription_result_page'),
  { flow: purchaseFlow },
)

export interface BundleConfigPageArguments {
  readonly plan: PlanCardModel
  readonly camera: AppCameraModel
}

/** Which devices share a bundle. */
export const bundleConfigRoute = route<BundleConfigPageArguments, PurchaseResult>(
  '/bundle_config',
  () => import('./choice/bundle_config_page'),
  { flow: purchaseFlow },
)

export interface PromoCodeFlowPageArgs {
  readonly camera: AppCameraModel
  readonly plan: CameraPlanModel
}

/** Redeems a code for the plan that the device is on. */
export const promoCodeFlowRoute = route<PromoCodeFlowPageArgs>(
  '/promo_code_flow_page',
  () => import('./promo_code/promo_code_flow_page'),
  { enter: 'none', isSeeThrough: true },
)

export interface PromoCodeResultPageArgs extends PromoCodeFlowPageArgs {
  /** What the code gives, in a sentence. */
  readonly benefit: string
}

/** A code has been redeemed. */
export const promoCodeResultRoute = route<PromoCodeResultPageArgs>(
  '/promo_code_result',
  () => import('./promo_code/promo_code_result_page'),
)

export interface SuspendPageArgs {
  readonly camera: AppCameraModel
  readonly plan: CameraPlanModel
}

/** Pauses a plan for some months or until the user wants it again, or changes such a pause. */
export const suspendRoute = route<SuspendPageArgs, 'paused'>('/suspend', () => import('./pause/suspend_page'))

/** What is lost with a device, and what to do instead. Gives `removed` when it is gone. */
export const removeCameraRoute = route<CameraPlanInfoPageArgs, 'removed'>(
  '/remove_camera',
  () => import('./removal/remove_camera_page'),
)

export type OffboardActionType = 'deviceRemoval' | 'deviceSuspension'

export interface OffboardingSurveyPageArgs {
  readonly camera: AppCameraModel
  readonly action: OffboardActionType
}

/** Asks why. Gives the reason's number, which nobody has to tell. */
export const offboardingSurveyRoute = route<OffboardingSurveyPageArgs, number>(
  '/offboarding_survey',
  () => import('./removal/offboarding_survey_page'),
)
