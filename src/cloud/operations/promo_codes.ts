import { answeredList } from '../../models/json'
import { EventParticipationModel, PromoCodeModel } from '../../models/plans/promo_code_model'
import { type Inquiry, operation, path } from '../operation'

const subscriptions = '/api/v1/subscription-management/camera-subscriptions'

interface PromoCodeQuestion {
  readonly code: string
  readonly planId: number
  /** In months. */
  readonly duration: number
}

/** Whether a code counts for a plan. Nothing is used up by asking. */
export const validatePromoCode = ({ code, planId, duration }: PromoCodeQuestion, device: string) =>
  operation('POST', '/api/v2/subscription-management/validate-promo-code', {
    body: {
      cameraSubscription: { targetBasicSubscriptionId: planId, physicalDeviceIdentifier: device, duration },
      promoCode: code,
    },
    answer: PromoCodeModel,
    isQuestion: true,
  })

export const validateBundlePromoCode = ({ code, planId, duration }: PromoCodeQuestion, devices: readonly string[]) =>
  operation('POST', '/api/v4/subscription-management/bundle/validate-promo-code', {
    body: {
      cameraSubscription: { targetBasicSubscriptionId: planId, duration },
      promoCode: code,
      physicalDeviceIdentifiers: devices,
    },
    answer: PromoCodeModel,
    isQuestion: true,
  })

/**
 * Redeems codes for the plan that the device is on. `ifUnclear` is for codes that counted a moment ago: what was used by
 * then was used by the first of two requests.
 */
export const applyPromoCodes = (device: string, codes: readonly string[], ifUnclear?: Inquiry | 'repeat') =>
  operation('POST', `${subscriptions}${path`/${device}/promo-codes`}`, {
    body: codes,
    ...(ifUnclear && { ifUnclear, doneAlready: ['PromoCodeAlreadyActivated'] }),
  })

/** Reads, although it is a PUT. */
export const getEventParticipation = (device: string) =>
  operation('PUT', `${subscriptions}/events-participation`, {
    body: { physicalDeviceIdentifier: device },
    answer: answeredList(EventParticipationModel, 'promotion'),
    isQuestion: true,
  })
