import { createListResponseSchema } from '../../models/json_schemas'
import { EventParticipationModel, PromoCodeModel } from '../../models/plans/promo_code_model'
import { type ApiCallOutcomeCheck, buildApiPath, defineApiCall } from '../api_call'

const subscriptions = '/api/v1/subscription-management/camera-subscriptions'

interface PromoCodeQuery {
  readonly code: string
  readonly planId: number
  /** Length of the billing period in months. */
  readonly duration: number
}

/** Checks whether a promo code is valid for a plan, without redeeming it. */
export const validatePromoCode = ({ code, planId, duration }: PromoCodeQuery, device: string) =>
  defineApiCall('POST', '/api/v2/subscription-management/validate-promo-code', {
    body: {
      cameraSubscription: { targetBasicSubscriptionId: planId, physicalDeviceIdentifier: device, duration },
      promoCode: code,
    },
    responseSchema: PromoCodeModel,
    isReadOnly: true,
  })

export const validateBundlePromoCode = ({ code, planId, duration }: PromoCodeQuery, devices: readonly string[]) =>
  defineApiCall('POST', '/api/v4/subscription-management/bundle/validate-promo-code', {
    body: {
      cameraSubscription: { targetBasicSubscriptionId: planId, duration },
      promoCode: code,
      physicalDeviceIdentifiers: devices,
    },
    responseSchema: PromoCodeModel,
    isReadOnly: true,
  })

/**
 * Redeems promo codes for the device's current plan. If the app has just checked that the codes are valid, pass
 * `ifOutcomeUnknown`. The error "already activated" then counts as success: the browser must have sent the request
 * twice, and the first one has redeemed the codes.
 */
export const applyPromoCodes = (
  device: string,
  codes: readonly string[],
  ifOutcomeUnknown?: ApiCallOutcomeCheck | 'repeat',
) =>
  defineApiCall('POST', `${subscriptions}${buildApiPath`/${device}/promo-codes`}`, {
    body: codes,
    ...(ifOutcomeUnknown && { ifOutcomeUnknown, alreadyAppliedCodes: ['PromoCodeAlreadyActivated'] }),
  })

/** Promotions that the device takes part in. Only reads data, although it's a PUT. */
export const getEventParticipation = (device: string) =>
  defineApiCall('PUT', `${subscriptions}/events-participation`, {
    body: { physicalDeviceIdentifier: device },
    responseSchema: createListResponseSchema(EventParticipationModel, 'promotion'),
    isReadOnly: true,
  })
