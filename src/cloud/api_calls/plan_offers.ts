/*
 * Reads the plan catalogue, the billing date and prices that the server calculates.
 * `getSubscriptionPrice` and `getAdditionalVideoPackagePrice` share an endpoint, where the query
 * decides what is priced: a target plan or a number of video packages. All price requests, also
 * the one for bundles, give the same kind of payment summary.
 */
import { createListResponseSchema } from '../../models/json_schemas'
import { BasicCameraPlanModel } from '../../models/plans/basic_camera_plan_model'
import { BillingDateModel, SubscriptionPaymentSummaryModel } from '../../models/plans/payment_models'
import { buildApiPath, defineApiCall } from '../api_call'

// Available plans and their prices.

const basic = '/api/v4/subscription-management/basic/camera-subscriptions'

export const getBasicCameraPlans = () =>
  defineApiCall('GET', basic, {
    responseSchema: createListResponseSchema(BasicCameraPlanModel, 'plan of the catalogue'),
  })

export const getBasicCameraPlanById = (id: number) =>
  defineApiCall('GET', `${basic}${buildApiPath`/${id}`}`, { responseSchema: BasicCameraPlanModel })

/**
 * `months` and `cardId` must be passed even if they are undefined, so a caller can't forget them
 * unnoticed. `promoCodes` and `feature` can be left out.
 */
export interface PlanPriceQuery {
  readonly device: string
  readonly planId: number
  readonly months: number | undefined
  readonly cardId: string | undefined
  readonly promoCodes?: readonly string[]
  /** Name of a feature to buy together with the plan. */
  readonly feature?: string | undefined
}

/**
 * Only index 0 of the features is filled, so a price covers at most one feature. `feature && 1`
 * ties the package count to the name: with a name it is 1, and without one both stay undefined.
 */
export const getSubscriptionPrice = ({ device, planId, months, cardId, promoCodes, feature }: PlanPriceQuery) =>
  defineApiCall('GET', '/api/v2/subscription-management/price', {
    query: {
      'CameraSubscription.PhysicalDeviceIdentifier': device,
      'CameraSubscription.Duration': months,
      'CameraSubscription.TargetBasicSubscriptionId': planId,
      'CameraSubscription.PaymentCardId': cardId,
      'PromoCodes[]': promoCodes,
      'CameraSubscription.CameraFeatures[0].FeatureName': feature,
      'CameraSubscription.CameraFeatures[0].PackageCount': feature && 1,
    },
    responseSchema: SubscriptionPaymentSummaryModel,
  })

/**
 * Sends no target plan, unlike `getSubscriptionPrice`, because only the packages are to be priced.
 */
export const getAdditionalVideoPackagePrice = (device: string, cardId: string | undefined, packageCount: number) =>
  defineApiCall('GET', '/api/v2/subscription-management/price', {
    query: {
      'CameraSubscription.PhysicalDeviceIdentifier': device,
      'CameraSubscription.PaymentCardId': cardId,
      'UserFeature.FeatureName': 'AdditionalVideoPackage',
      'UserFeature.UserPackageCount': packageCount,
    },
    responseSchema: SubscriptionPaymentSummaryModel,
  })

/**
 * Asks for all devices at once and gets one summary, not one per device. The query names are
 * spelled differently from those of the single-device endpoint, so the two queries can't share
 * code as they are.
 */
export const getBundlePrice = (
  devices: readonly string[],
  cardId: string | undefined,
  promoCodes: readonly string[] = [],
) =>
  defineApiCall('GET', '/api/v4/subscription-management/bundle/price', {
    query: { 'physicalDeviceIdentifiers[]': devices, PaymentCardId: cardId, 'promoCodes[]': promoCodes },
    responseSchema: SubscriptionPaymentSummaryModel,
  })

export const getBillingDate = (cardId: string | undefined) =>
  defineApiCall('GET', '/api/v1/subscription-management/billing-date', {
    query: { paymentCardId: cardId },
    responseSchema: BillingDateModel,
  })
