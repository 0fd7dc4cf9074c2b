/*
 * Parses promo code benefits grouped under the kind of subscription they belong to. The schema for
 * a single code comes first because the outer one passes it to its list while the module loads.
 */
import * as z from 'zod/mini'
import { createLenientListSchema, defineServerEnum } from '../json_schemas'

/**
 * `value` carries no unit, so read it together with `type`.
 */
export const DelayedPromoCodeDetail = z.object({
  type: defineServerEnum({
    percentageDiscount: 'PercentageDiscount',
    valueDiscount: 'ValueDiscount',
    freeOfCharge: 'FreeOfCharge',
    freeOfChargeFeature: 'FreeOfChargeFeature',
    unknown: 'unknown',
  }).or('unknown'),
  value: z.number(),
  code: z.string(),
})
export type DelayedPromoCodeDetail = z.infer<typeof DelayedPromoCodeDetail>

/** Promo codes that apply from a later charge on. */
export const DelayedPromoCodes = z.object({
  cameraSubscriptionType: defineServerEnum({
    unknown: 'Unknown',
    current: 'Current',
    upcomingDowngrade: 'UpcomingDowngrade',
  }).or('unknown'),
  details: createLenientListSchema(DelayedPromoCodeDetail, 'delayed promo code'),
})
export type DelayedPromoCodes = z.infer<typeof DelayedPromoCodes>
