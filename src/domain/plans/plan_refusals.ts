import { AppFailure } from '../../kernel/failure'

// Why the cloud refuses what concerns plans and money, in the words by which screens tell it apart.

const subscriptionCodes = {
  UnknownError: 'unknownError',
  DeviceDoesNotExist: 'deviceDoesNotExist',
  DeviceCategoryNotSupported: 'deviceCategoryNotSupported',
  NotSubscribed: 'notSubscribed',
  InvalidSubscriptionAction: 'invalidSubscriptionAction',
  PaymentError: 'paymentCardIsInvalid',
  PaymentCardNearlyExpired: 'paymentCardNearlyExpired',
  NotAllowedForUserSubscription: 'notAllowedForUserSubscription',
} as const

const promoCodes = {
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
  /** Accepted, but it counts from a later charge on. */
  PromoCodeDelayedApplying: 'delayedApplying',
} as const

type SubscriptionsError = (typeof subscriptionCodes)[keyof typeof subscriptionCodes] | 'error'
type PromoCodeError = (typeof promoCodes)[keyof typeof promoCodes]

/** The cloud's codes are compared to the letter. */
function find<T extends string>(codes: Readonly<Record<string, T>>, error: unknown): T | undefined {
  const { code = '' } = AppFailure.from(error)
  return Object.hasOwn(codes, code) ? codes[code] : undefined
}

export const subscriptionsErrorOf = (error: unknown): SubscriptionsError => find(subscriptionCodes, error) ?? 'error'

/** Undefined when it wasn't about a code. */
export const promoCodeErrorOf = (error: unknown): PromoCodeError | undefined => find(promoCodes, error)

/**
 * The cloud has said no, and nothing was charged. After anything else nobody knows: a line that broke, an answer that
 * didn't come and a gateway that speaks for the cloud may all hide a charge.
 */
export const isClearNo = (error: unknown): boolean => AppFailure.from(error).kind === 'refused'
