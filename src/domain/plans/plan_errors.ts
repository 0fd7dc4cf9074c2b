import { AppFailure } from '../../kernel/failure'

// Maps the server's error codes about plans, payments and promo codes to the names that the app uses.

const subscriptionErrorCodes = {
  UnknownError: 'unknownError',
  DeviceDoesNotExist: 'deviceDoesNotExist',
  DeviceCategoryNotSupported: 'deviceCategoryNotSupported',
  NotSubscribed: 'notSubscribed',
  InvalidSubscriptionAction: 'invalidSubscriptionAction',
  PaymentError: 'paymentCardIsInvalid',
  PaymentCardNearlyExpired: 'paymentCardNearlyExpired',
  NotAllowedForUserSubscription: 'notAllowedForUserSubscription',
} as const

const promoCodeErrorCodes = {
  PromoCodeNotFound: 'notFound',
  PromoCodeAlreadyActivated: 'alreadyActivated',
  PromoCodeExpired: 'expired',
  PromoCodeAccessError: 'accessError',
  PromoCodeIsNotApplicableForSubscription: 'isNotApplicableForSubscription',
  InvalidBenefitType: 'invalidBenefitType',
  InvalidPromoCodeDevice: 'invalidDevice',
  InvalidPromoCodeDuration: 'invalidDuration',
  PromoCodeIsNotApplicableForFreeSubscription: 'isNotApplicableForFreeSubscription',
  PromoCodeIsNotApplicableForBundle: 'isNotApplicableForBundle',
  /** Accepted, but the code only applies to a later charge. */
  PromoCodeDelayedApplying: 'delayedApplying',
} as const

type SubscriptionsError = (typeof subscriptionErrorCodes)[keyof typeof subscriptionErrorCodes] | 'error'
type PromoCodeError = (typeof promoCodeErrorCodes)[keyof typeof promoCodeErrorCodes]

/** Looks up the server's error code in a list, and returns the name that the app uses for this code. */
function findCode<T extends string>(codes: Readonly<Record<string, T>>, error: unknown): T | undefined {
  const { code = '' } = AppFailure.from(error)
  return Object.hasOwn(codes, code) ? codes[code] : undefined
}

export const getSubscriptionErrorCode = (error: unknown): SubscriptionsError =>
  findCode(subscriptionErrorCodes, error) ?? 'error'

/** Undefined if the error isn't about a promo code. */
export const getPromoCodeErrorCode = (error: unknown): PromoCodeError | undefined =>
  findCode(promoCodeErrorCodes, error)

/**
 * Whether the server has refused the request, so nothing was charged. After any other error the outcome is unknown: a
 * lost connection, a timeout or a gateway error may hide a charge.
 */
export const isRequestRefusedByServer = (error: unknown): boolean => AppFailure.from(error).kind === 'refused'
