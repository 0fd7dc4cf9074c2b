import type { ApiCall } from '../../../cloud/api_call'
import {
  addBundlePlan,
  addCameraPlan,
  addFeatureSubscription,
  buyAdditionalPackage,
} from '../../../cloud/api_calls/plan_changes'
import { applyPromoCodes, getEventParticipation, validatePromoCode } from '../../../cloud/api_calls/promo_codes'
import type { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { videosPerPackage } from '../../../domain/plans/automatic_media_purchases'
import { findAutomaticPromoCodes, findPromoCodeForFreeLiveView } from '../../../domain/plans/automatic_promo_codes'
import type { DevicePlansStore } from '../../../domain/plans/device_plans'
import { isCurrentPlan } from '../../../domain/plans/offered_plans'
import { isRequestRefusedByServer } from '../../../domain/plans/plan_errors'
import type { OptionalPurchaseDetails, PurchaseOrder } from '../../../domain/plans/purchase_order'
import {
  createLiveViewReceipt,
  createLiveViewRemovalReceipt,
  createPlanReceiptWithAddedLiveView,
  createPlanReceiptWithFreeLiveView,
  createReceiptForExtraPhotoOrVideo,
  createReceiptFromPaymentSummary,
  getLiveViewChargeAfterPlanChange,
  type ReceiptData,
} from '../../../domain/plans/receipt'
import type { SubscriptionsUseCase } from '../../../domain/plans/subscriptions_use_case'
import { AppFailure } from '../../../kernel/failure'
import { type CameraPlanModel, hasLiveViewFeature, isPlanUsable } from '../../../models/camera/camera_plan_model'
import { liveViewFeature, liveViewRenewalFeature } from '../../../models/plans/basic_camera_plan_model'
import type { CardModel } from '../../../models/plans/payment_card_model'
import { getPlanFeaturePrice, monthsByPlanDuration } from '../../../models/plans/plan_card'
import type { PromoCodeModel } from '../../../models/plans/promo_code_model'
import type {
  LiveViewReceiptArgumentsModel,
  ReceiptArgumentsModel,
  SubscriptionReceiptArgumentsModel,
} from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { hasLiveViewAfterPurchase } from './has_live_view_after_purchase'
import { getLiveViewPurchaseDisplayName, getPlanPurchaseDisplayName } from './purchase_names'

export interface SelectedPurchaseOptions {
  readonly card: CardModel | undefined
  readonly planCode: PromoCodeModel | undefined
  /** A valid promo code that only applies to a later charge. */
  readonly laterCode?: string | undefined
  readonly liveViewCode: PromoCodeModel | undefined
  readonly packageCount: number
}

interface PaymentRequest {
  readonly extras?: OptionalPurchaseDetails
  readonly order: PurchaseOrder
  readonly name: string
  readonly apiCall: ApiCall<unknown>
}

/**
 * Defines a kind of purchase: its automatic promo codes, its price and its payment request. Prices come from current
 * data, so that the user pays exactly the price that is shown.
 */
export interface CheckoutOperations {
  readonly codes: () => Promise<Pick<SelectedPurchaseOptions, 'planCode' | 'liveViewCode'>>
  readonly price: (choice: SelectedPurchaseOptions) => Promise<ReceiptData>
  /**
   * Returns the payment request. Undefined for a single photo or video: here, the user only agrees to the price. The
   * server charges it when the app requests the photo or video again.
   */
  readonly payment: (choice: SelectedPurchaseOptions, card: CardModel) => Promise<PaymentRequest | undefined>
}

/** The dependencies of `createCheckoutOperations`. */
export interface CheckoutServices {
  readonly cloud: Pick<CloudProvider, 'send'>
  readonly plans: Pick<DevicePlansStore, 'fetchCurrent'>
  readonly subscriptions: Pick<
    SubscriptionsUseCase,
    'getSubscriptionPrice' | 'getBundlePrice' | 'getCameraPlans' | 'getAdditionalVideoPackagePrice'
  >
}

export function createCheckoutOperations(services: CheckoutServices, args: ReceiptArgumentsModel): CheckoutOperations {
  switch (args.kind) {
    case 'plan':
      return args.plan.plan.bundleInfo ? bundleCheckout(services, args) : planCheckout(services, args)
    case 'liveView':
      return liveViewCheckout(services, args)
    case 'package':
      return packageCheckout(services, args.camera.id)
    case 'item':
      return {
        codes: noCodes,
        price: async () => {
          const plan = await fetchUsablePlan(services, args.camera.id)
          const receipt = createReceiptForExtraPhotoOrVideo(plan, args.camera.modelName ?? '', args.itemType)
          if (!receipt) throw new AppFailure('unreadable', 'The plan contains no price for the item')
          return { ...receipt, currencyCode: plan.currencyCode }
        },
        payment: async () => undefined,
      }
  }
}

/**
 * Returns the device's current plan. Throws if the plan is missing, paused or unpaid: the device couldn't send the videos
 * that the user is about to buy.
 */
async function fetchUsablePlan({ plans }: Pick<CheckoutServices, 'plans'>, device: string): Promise<CameraPlanModel> {
  const plan = await plans.fetchCurrent(device)
  if (plan && isPlanUsable(plan)) return plan
  throw new AppFailure('refused', 'The device has no usable plan', { status: 400, code: 'NotSubscribed' })
}

const noCodes = async () => ({ planCode: undefined, liveViewCode: undefined })

const codeTexts = (...codes: readonly (PromoCodeModel | undefined)[]): readonly string[] =>
  codes.flatMap(code => code?.code ?? [])

/**
 * Returns undefined if the server refuses a request for promo codes. Throws other errors, so that after a lost
 * connection, the user can try again instead of losing the discount.
 */
async function undefinedIfRefused<T>(request: Promise<T>): Promise<T | undefined> {
  try {
    return await request
  } catch (error) {
    if (!isRequestRefusedByServer(error)) throw error
    AppLogger.d(`Cannot fetch promo codes: ${error}`)
    return undefined
  }
}

const participationsOf = async (cloud: CheckoutServices['cloud'], device: string) =>
  (await undefinedIfRefused(cloud.send(getEventParticipation(device)))) ?? []

function planCheckout(
  { cloud, subscriptions }: CheckoutServices,
  args: SubscriptionReceiptArgumentsModel,
): CheckoutOperations {
  const { plan, cameras, currentPlan, featureExtensionAction } = args
  const [camera] = cameras
  const device = camera?.id ?? ''
  const category = camera?.modelName ?? ''
  const months = monthsByPlanDuration[plan.duration]
  const newLiveView = featureExtensionAction === 'enable' ? plan.liveView : undefined
  return {
    codes: async () => {
      const criteria = { planId: plan.id, months, featureId: plan.liveView?.featureId }
      const codes = findAutomaticPromoCodes(await participationsOf(cloud, device), criteria)
      // Returns the promo code if the server accepts it, and undefined otherwise. With an expired promo code, the
      // request for the price would fail.
      const validate = async (code: PromoCodeModel | undefined) => {
        if (!code?.code) return undefined
        const validation = validatePromoCode({ code: code.code, planId: plan.id, duration: months }, device)
        return (await undefinedIfRefused(cloud.send(validation))) && code
      }
      const [planCode, liveViewCode] = await Promise.all([
        validate(codes.plan),
        hasLiveViewAfterPurchase(args) ? validate(codes.liveView) : undefined,
      ])
      return { planCode, liveViewCode }
    },
    price: async ({ card, planCode, liveViewCode }) => {
      const summary = await subscriptions.getSubscriptionPrice({
        device,
        planId: plan.id,
        months,
        cardId: card?.cardId,
        promoCodes: codeTexts(planCode, liveViewCode),
        feature: liveViewCode ? undefined : newLiveView?.name,
      })
      const { currencyCode } = plan
      if (newLiveView && liveViewCode && !isCurrentPlan(plan, currentPlan)) {
        const freeLiveView = { price: getPlanFeaturePrice(newLiveView), months }
        return { ...createPlanReceiptWithFreeLiveView(summary, freeLiveView, planCode), currencyCode }
      }
      if (newLiveView)
        return { ...createPlanReceiptWithAddedLiveView(summary, currentPlan, category, planCode), currencyCode }
      if (featureExtensionAction === 'suspend')
        return { ...createLiveViewRemovalReceipt(summary, planCode), currencyCode }
      const keptLiveView = getLiveViewChargeAfterPlanChange(currentPlan, plan.liveView)
      return { ...createReceiptFromPaymentSummary(summary, planCode, keptLiveView), currencyCode }
    },
    payment: async ({ planCode, laterCode, liveViewCode }, { cardId }) => ({
      extras: {
        laterCode,
        endsLiveView: featureExtensionAction === 'suspend' ? plan.liveView?.featureId : undefined,
      },
      order: { devices: [device], planId: plan.id, months, ...(newLiveView && { hasLiveView: true }) },
      name: getPlanPurchaseDisplayName(args),
      apiCall: addCameraPlan({
        basicSubscriptionId: plan.id,
        physicalDeviceIdentifier: device,
        paymentCardId: cardId,
        duration: months,
        promoCodes: codeTexts(planCode, liveViewCode),
        liveViewSeconds: liveViewCode ? undefined : newLiveView?.duration,
      }),
    }),
  }
}

function bundleCheckout(
  { subscriptions }: CheckoutServices,
  args: SubscriptionReceiptArgumentsModel,
): CheckoutOperations {
  const { plan, cameras } = args
  const devices = cameras.map(({ id }) => id)
  return {
    codes: noCodes,
    price: async ({ card, planCode }) => {
      const [summary, currentPlans] = await Promise.all([
        subscriptions.getBundlePrice(devices, card?.cardId, codeTexts(planCode)),
        subscriptions.getCameraPlans(devices),
      ])
      const withLiveView = currentPlans.filter(hasLiveViewFeature)
      return {
        ...createReceiptFromPaymentSummary(summary, planCode),
        currencyCode: plan.currencyCode,
        liveViewInBundle:
          plan.liveView && withLiveView.length > 0
            ? {
                devices: withLiveView.flatMap(({ cameraPlan }) => cameraPlan?.physicalDeviceIdentifier ?? []),
                monthlyPrice: getPlanFeaturePrice(plan.liveView),
              }
            : undefined,
      }
    },
    payment: async ({ planCode, laterCode }, { cardId }) => ({
      extras: { laterCode },
      order: { devices, planId: plan.id, months: 1 },
      name: getPlanPurchaseDisplayName(args),
      apiCall: addBundlePlan({
        basicSubscriptionId: plan.id,
        physicalDeviceIdentifiers: devices,
        paymentCardId: cardId,
        promoCodes: codeTexts(planCode),
      }),
    }),
  }
}

function liveViewCheckout(
  { cloud, plans, subscriptions }: CheckoutServices,
  args: LiveViewReceiptArgumentsModel,
): CheckoutOperations {
  const { camera, liveViewAction } = args
  const isRenewal = liveViewAction !== 'activation'
  const planOf = async () => {
    const plan = await plans.fetchCurrent(camera.id)
    const feature = isRenewal ? liveViewRenewalFeature(plan?.basicPlan) : liveViewFeature(plan?.basicPlan)
    const { basicSubscriptionId: planId, duration: months } = plan?.cameraPlan ?? {}
    // With a paused plan, the server would also resume the plan and charge for it.
    const isPaused = plan?.cameraPlan?.status === 'reactivation'
    if (!plan || !feature || planId === undefined || months === undefined || isPaused) {
      throw new AppFailure('refused', 'The plan has no live view, or is paused', { status: 400, code: 'NotSubscribed' })
    }
    return { plan, feature, planId, months }
  }
  return {
    codes: async () => {
      if (isRenewal) return noCodes()
      const [participations, { feature }] = await Promise.all([participationsOf(cloud, camera.id), planOf()])
      return { planCode: undefined, liveViewCode: findPromoCodeForFreeLiveView(participations, feature.featureId) }
    },
    price: async ({ card, liveViewCode }) => {
      const { plan, feature, planId, months } = await planOf()
      const query = { device: camera.id, planId, months, cardId: card?.cardId, feature: feature.name }
      const summary = await subscriptions.getSubscriptionPrice(query)
      const { currencyCode } = plan
      return { ...createLiveViewReceipt(summary, plan, feature, camera.modelName ?? '', liveViewCode), currencyCode }
    },
    payment: async ({ liveViewCode }, { cardId }) => {
      const { plan, feature, planId, months } = await planOf()
      const seconds = feature.duration ?? 0
      const name = getLiveViewPurchaseDisplayName(args)
      const devices = [camera.id]
      if (!isRenewal && liveViewCode?.code) {
        const apiCall = applyPromoCodes(camera.id, [liveViewCode.code])
        return { order: { devices, hasLiveView: true }, name, apiCall }
      }
      if (!isRenewal && plan.liveViewEnabled) {
        const apiCall = addFeatureSubscription(camera.id, feature.featureId)
        return { order: { devices, hasLiveView: true }, name, apiCall }
      }
      const previousTotal = isRenewal ? currentLiveViewSeconds(plan) : 0
      const liveViewSeconds = previousTotal + seconds
      return {
        order: isRenewal ? { devices, liveViewSeconds, former: previousTotal } : { devices, hasLiveView: true },
        name,
        apiCall: addCameraPlan({
          basicSubscriptionId: planId,
          physicalDeviceIdentifier: camera.id,
          paymentCardId: cardId,
          duration: months,
          liveViewSeconds,
        }),
      }
    },
  }
}

const currentLiveViewSeconds = ({ liveViewDuration }: CameraPlanModel): number => {
  // The server expects the total of old and new minutes, so the old ones must be known.
  if (liveViewDuration === undefined) throw new AppFailure('unreadable', 'The plan contains no live view minutes')
  return liveViewDuration
}

function packageCheckout({ plans, subscriptions }: CheckoutServices, device: string): CheckoutOperations {
  return {
    codes: noCodes,
    price: async ({ card, packageCount }) => {
      const [summary, { currencyCode }] = await Promise.all([
        subscriptions.getAdditionalVideoPackagePrice(device, card?.cardId, packageCount),
        fetchUsablePlan({ plans }, device),
      ])
      return { ...createReceiptFromPaymentSummary(summary), currencyCode }
    },
    payment: async ({ packageCount }, { cardId }) => {
      const plan = await plans.fetchCurrent(device)
      const count = packageCount * videosPerPackage
      const previousTotal = plan?.additionalTransmissions ?? 0
      return {
        order: { devices: [device], transmissions: previousTotal + count, former: previousTotal },
        name: texts.packageOf(count),
        apiCall: buyAdditionalPackage(cardId, count),
      }
    },
  }
}
