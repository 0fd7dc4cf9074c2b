import * as z from 'zod/mini'
import { listOf, optional, whole, wireEnum } from '../json'

const PromoCodeStatus = wireEnum({
  active: 'Active',
  activated: 'Activated',
  expired: 'Expired',
  unknown: 'unknown',
})

const BenefitType = wireEnum({
  percentageDiscount: 'PercentageDiscount',
  valueDiscount: 'ValueDiscount',
  freeOfCharge: 'FreeOfCharge',
  freeOfChargeFeature: 'FreeOfChargeFeature',
  unknown: 'unknown',
})

const Measure = wireEnum({
  percents: 'Percents',
  photos: 'Photos',
  months: 'Months',
  feature: 'Feature',
  unknown: 'unknown',
})

/** Benefit of a promo code: a percentage, a number of months, or the ID of a feature. */
const BenefitModel = z.object({
  benefitType: BenefitType.or('unknown'),
  measure: Measure.or('unknown'),
  value: z.number(),
})

export const PromoCodeModel = z.object({
  promoCodeId: whole,
  code: optional(z.string()),
  /** First day of the code's validity, in ISO format like `expirationDate`. */
  startDate: z.string(),
  expirationDate: z.string(),
  status: PromoCodeStatus.or('unknown'),
  benefit: BenefitModel,
  /** The only plan that the code is valid for. */
  basicSubscription: optional(z.object({ id: whole, basicSubscriptionName: optional(z.string()) })),
  /** The only billing period that the code is valid for, in months. */
  durationRestriction: optional(whole),
  /** Discount without VAT. */
  lossValue: optional(z.number()),
})
export type PromoCodeModel = z.infer<typeof PromoCodeModel>

/** A promotion that a device takes part in, with its promo codes. */
export const EventParticipationModel = z.object({
  id: optional(whole),
  basicCameraSubscriptionId: optional(whole),
  /** Duration in months. */
  duration: optional(whole),
  promoCodes: listOf(PromoCodeModel, 'promo code'),
})
export type EventParticipationModel = z.infer<typeof EventParticipationModel>

/** Whether a promo code is valid for a plan and billing period. */
export const fitsPlan = (code: PromoCodeModel, planId: number, months: number): boolean =>
  (code.basicSubscription === undefined || code.basicSubscription.id === planId) &&
  (code.durationRestriction === undefined || code.durationRestriction === months)
