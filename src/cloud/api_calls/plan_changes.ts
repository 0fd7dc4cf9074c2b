import { formatTimeSpan } from '../../models/camera/time_span'
import { createOptionalSchema } from '../../models/json_schemas'
import { BundlePaymentResultModel, SubscriptionPaymentResultModel } from '../../models/plans/payment_models'
import { type ApiCallOutcomeCheck, buildApiPath, cardChargeApiCallOptions, defineApiCall } from '../api_call'

// Requests that change a device's plan. Devices are identified by their `physicalDeviceIdentifier`, even if the path
// seems to expect the ID of a subscription.

const subscriptions = '/api/v1/subscription-management/camera-subscriptions'
const buildPlanPath = (device: string) => `${subscriptions}${buildApiPath`/${device}`}`

/**
 * Describes the whole plan that the device should have after the request, including what doesn't change. So if the
 * request arrives twice, the second one changes nothing. This requires that the server handles the changes of an account
 * one after the other: browsers send a request again if its connection breaks, also while the bank is charging the card.
 */
interface AddCameraPlanModel {
  readonly basicSubscriptionId: number
  readonly physicalDeviceIdentifier: string
  readonly paymentCardId: string
  /** Length of the billing period in months. */
  readonly duration?: number | undefined
  readonly promoCodes?: readonly string[]
  /** Total seconds of live view that the device should have, including those it already has. */
  readonly liveViewSeconds?: number | undefined
}

const planBody = ({ liveViewSeconds, ...plan }: AddCameraPlanModel) => ({
  ...plan,
  liveViewDuration: liveViewSeconds === undefined ? undefined : formatTimeSpan(liveViewSeconds),
})

/** Buys a plan for a device. A successful response without payment details still means that the plan was bought. */
export const addCameraPlan = (plan: AddCameraPlanModel) =>
  defineApiCall('PUT', '/api/v2/subscription-management/camera-subscriptions', {
    ...cardChargeApiCallOptions,
    body: planBody(plan),
    responseSchema: createOptionalSchema(SubscriptionPaymentResultModel),
  })

interface AddBundlePlanModel {
  readonly basicSubscriptionId: number
  readonly physicalDeviceIdentifiers: readonly string[]
  readonly paymentCardId: string
  readonly promoCodes: readonly string[]
}

export const addBundlePlan = (bundle: AddBundlePlanModel) =>
  defineApiCall('PUT', '/api/v4/subscription-management/bundle/camera-subscriptions', {
    ...cardChargeApiCallOptions,
    body: bundle,
    responseSchema: createOptionalSchema(BundlePaymentResultModel),
  })

/** Buys additional transmissions. Never repeat this request: each one buys another package. */
export const buyAdditionalPackage = (paymentCardId: string, additionalTransmissions: number) =>
  defineApiCall('PUT', '/api/v1/user-management/buy-additional-package', {
    ...cardChargeApiCallOptions,
    body: { paymentCardId, additionalTransmissions },
  })

/**
 * Adds a feature to the device's plan, and charges the user's card unless the feature is already paid. After a lost
 * response, `wasAdded` checks whether the feature was added. Only pass it if the feature is already paid.
 */
export const addFeatureSubscription = (device: string, featureId: number, wasAdded?: ApiCallOutcomeCheck) =>
  defineApiCall(
    'POST',
    buildApiPath`/api/v4/subscription-management/camera-subscriptions/${device}/feature-subscriptions/${featureId}`,
    wasAdded ? { ifOutcomeUnknown: wasAdded } : cardChargeApiCallOptions,
  )

export const removeFeatureSubscription = (device: string, featureId: number) =>
  defineApiCall(
    'DELETE',
    buildApiPath`/api/v4/subscription-management/camera-subscriptions/${device}/feature-subscriptions/${featureId}`,
    { ifOutcomeUnknown: 'repeat' },
  )

/** Pauses the plan for `period` months after the paid billing period. 0 means until the user resumes it. */
export const unsubscribeCameraPlan = (device: string, period = 0) =>
  defineApiCall('DELETE', buildApiPath`/api/v3/subscription-management/camera-subscriptions/${device}`, {
    query: { period },
    ifOutcomeUnknown: 'repeat',
  })

/** Changes how long a plan is paused: `period` months. This is possible before and during the pause. */
export const updateReactivationPeriod = (device: string, period: number) =>
  defineApiCall(
    'PUT',
    buildApiPath`/api/v3/subscription-management/camera-subscriptions/update-reactivation-period/${device}`,
    {
      query: { period },
      about: buildPlanPath(device),
      ifOutcomeUnknown: 'repeat',
    },
  )

/** Selects the plan with which the device continues after the pause. */
export const updateReactivationPlan = (plan: AddCameraPlanModel) =>
  defineApiCall('PUT', '/api/v3/subscription-management/camera-subscriptions/update-reactivation-plan', {
    body: planBody(plan),
    about: buildPlanPath(plan.physicalDeviceIdentifier),
    ifOutcomeUnknown: 'repeat',
  })

/**
 * Options for requests that cancel something. They can be repeated: if the server then responds that there is nothing
 * to cancel, the first request has succeeded.
 */
const cancelling = { ifOutcomeUnknown: 'repeat', alreadyAppliedCodes: ['InvalidSubscriptionAction'] } as const

export const cancelUnsubscribing = (device: string) =>
  defineApiCall('PUT', `${buildPlanPath(device)}/cancel-unsubscribing`, cancelling)

export const cancelDowngrading = (device: string) =>
  defineApiCall('PUT', `${buildPlanPath(device)}/cancel-downgrading`, cancelling)

/** Changes the card that pays for the device's plan. The body is only the card's ID, not an object. */
export const changePaymentCardForCameraPlan = (device: string, cardId: string) =>
  defineApiCall('PATCH', `${buildPlanPath(device)}/payment-card`, {
    body: cardId,
    ifOutcomeUnknown: 'repeat',
  })

export const transferCameraPlan = (newDeviceId: string, oldDeviceId: string) =>
  defineApiCall('POST', `${subscriptions}/transfer`, {
    body: {
      OldDevicePhysicalIdentifier: oldDeviceId,
      NewDevicePhysicalIdentifier: newDeviceId,
      TriggerMediaTransfer: true,
    },
    ifOutcomeUnknown: 'repeat',
    alreadyAppliedCodes: ['DeviceReplacementAlreadyCompleted'],
  })
