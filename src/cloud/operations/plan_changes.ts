import { formatTimeSpan } from '../../models/camera/time_span'
import { optional } from '../../models/json'
import { BundlePaymentResultModel, SubscriptionPaymentResultModel } from '../../models/plans/payment_models'
import { type CheckApplied, charging, operation, path } from '../operation'

// What changes a device's plan. Devices are named by their physical identifiers, also where a path speaks of the
// subscription.

const subscriptions = '/api/v1/subscription-management/camera-subscriptions'

/** The state that the device is to be in: sent twice, it is bought once. */
interface AddCameraPlanModel {
  readonly basicSubscriptionId: number
  readonly physicalDeviceIdentifier: string
  readonly paymentCardId: string
  /** In months. */
  readonly duration?: number | undefined
  readonly promoCodes?: readonly string[]
  /** All seconds of live view that the device is to have. */
  readonly liveViewSeconds?: number | undefined
}

const planBody = ({ liveViewSeconds, ...plan }: AddCameraPlanModel) => ({
  ...plan,
  liveViewDuration: liveViewSeconds === undefined ? undefined : formatTimeSpan(liveViewSeconds),
})

/** Accepted is accepted, also when the answer doesn't tell what was paid. */
export const addCameraPlan = (plan: AddCameraPlanModel) =>
  operation('PUT', '/api/v2/subscription-management/camera-subscriptions', {
    ...charging,
    body: planBody(plan),
    responseSchema: optional(SubscriptionPaymentResultModel),
  })

interface AddBundlePlanModel {
  readonly basicSubscriptionId: number
  readonly physicalDeviceIdentifiers: readonly string[]
  readonly paymentCardId: string
  readonly promoCodes: readonly string[]
}

export const addBundlePlan = (bundle: AddBundlePlanModel) =>
  operation('PUT', '/api/v4/subscription-management/bundle/camera-subscriptions', {
    ...charging,
    body: bundle,
    responseSchema: optional(BundlePaymentResultModel),
  })

/** These add up: sent twice, they are bought twice. */
export const buyAdditionalPackage = (paymentCardId: string, additionalTransmissions: number) =>
  operation('PUT', '/api/v1/user-management/buy-additional-package', {
    ...charging,
    body: { paymentCardId, additionalTransmissions },
  })

/** `wasAdded` is for a feature that is paid for already. */
export const addFeatureSubscription = (device: string, featureId: number, wasAdded?: CheckApplied) =>
  operation(
    'POST',
    path`/api/v4/subscription-management/camera-subscriptions/${device}/feature-subscriptions/${featureId}`,
    wasAdded ? { ifOutcomeUnknown: wasAdded } : charging,
  )

export const removeFeatureSubscription = (device: string, featureId: number) =>
  operation(
    'DELETE',
    path`/api/v4/subscription-management/camera-subscriptions/${device}/feature-subscriptions/${featureId}`,
    { ifOutcomeUnknown: 'repeat' },
  )

/** Pauses the plan for so many months from the end of what is paid; 0 ends it. */
export const unsubscribeCameraPlan = (device: string, period = 0) =>
  operation('DELETE', path`/api/v3/subscription-management/camera-subscriptions/${device}`, {
    query: { period },
    ifOutcomeUnknown: 'repeat',
  })

/** Of a plan that is paused, or will be. */
export const updateReactivationPeriod = (device: string, period: number) =>
  operation('PUT', path`/api/v3/subscription-management/camera-subscriptions/update-reactivation-period/${device}`, {
    query: { period },
    ifOutcomeUnknown: 'repeat',
  })

/** What a paused plan goes on with. */
export const updateReactivationPlan = (plan: AddCameraPlanModel) =>
  operation('PUT', '/api/v3/subscription-management/camera-subscriptions/update-reactivation-plan', {
    body: planBody(plan),
    ifOutcomeUnknown: 'repeat',
  })

/** A plan that doesn't end has nothing to cancel. */
const cancelling = { ifOutcomeUnknown: 'repeat', alreadyAppliedCodes: ['InvalidSubscriptionAction'] } as const

export const cancelUnsubscribing = (device: string) =>
  operation('PUT', `${subscriptions}${path`/${device}/cancel-unsubscribing`}`, cancelling)

export const cancelDowngrading = (device: string) =>
  operation('PUT', `${subscriptions}${path`/${device}/cancel-downgrading`}`, cancelling)

/** The body is the card's id alone. */
export const changePaymentCardForCameraPlan = (device: string, cardId: string) =>
  operation('PATCH', `${subscriptions}${path`/${device}/payment-card`}`, { body: cardId, ifOutcomeUnknown: 'repeat' })

export const transferCameraPlan = (newDevice: string, oldDevice: string) =>
  operation('POST', `${subscriptions}/transfer`, {
    body: {
      OldDevicePhysicalIdentifier: oldDevice,
      NewDevicePhysicalIdentifier: newDevice,
      TriggerMediaTransfer: true,
    },
    ifOutcomeUnknown: 'repeat',
    alreadyAppliedCodes: ['DeviceReplacementAlreadyCompleted'],
  })
