import * as z from 'zod/mini'
import {
  createLenientListSchema,
  createOptionalSchema,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../json_schemas'

const PromoCodeStatus = defineServerEnum({
  active: 'Active',
  activated: 'Activated',
  expired: 'Expired',
  unknown: 'unknown',
})

const BenefitType = defineServerEnum({
  percentageDiscount: 'PercentageDiscount',
  valueDiscount: 'ValueDiscount',
  freeOfCharge: 'FreeOfCharge',
  freeOfChargeFeature: 'FreeOfChargeFeature',
  unknown: 'unknown',
})

const Measure = defineServerEnum({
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
  promoCodeId: roundedDownNumberSchema,
  code: createOptionalSchema(z.string()),
  /** First day of the code's validity, in ISO format like `expirationDate`. */
  startDate: z.string(),
  expirationDate: z.string(),
  status: PromoCodeStatus.or('unknown'),
  benefit: BenefitModel,
  /** The only plan that the code is valid for. */
  basicSubscription: createOptionalSchema(
    z.object({ id: roundedDownNumberSchema, basicSubscriptionName: createOptionalSchema(z.string()) }),
  ),
  /** The only billing period that the code is valid for, in months. */
  durationRestriction: createOptionalSchema(roundedDownNumberSchema),
  /** Discount without VAT. */
  lossValue: createOptionalSchema(z.number()),
})
export type PromoCodeModel = z.infer<typeof PromoCodeModel>

/** A promotion that a device takes part in, with its promo codes. */
export const EventParticipationModel = z.object({
  id: createOptionalSchema(roundedDownNumberSchema),
  basicCameraSubscriptionId: createOptionalSchema(roundedDownNumberSchema),
  /** Duration in months. */
  duration: createOptionalSchema(roundedDownNumberSchema),
  promoCodes: createLenientListSchema(PromoCodeModel, 'promo code'),
})
export type EventParticipationModel = z.infer<typeof EventParticipationModel>

export const isPromoCodeValidForPlan = (code: PromoCodeModel, planId: number, months: number): boolean =>
  (code.basicSubscription === undefined || code.basicSubscription.id === planId) &&
  (code.durationRestriction === undefined || code.durationRestriction === months)
