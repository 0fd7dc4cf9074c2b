import { Refusal } from '../family'
import { features } from '../world/plan_catalog'

interface Benefit {
  readonly benefitType: string
  readonly measure: string
  readonly value: number
}

export const freeLiveView = 'FIRSTLIVE'

/** The promo codes that users can enter, with their benefit, or with the error code if they can't be used. */
const codes: Readonly<Record<string, Benefit | string>> = {
  SEASON20: { benefitType: 'PercentageDiscount', measure: 'Percents', value: 20 },
  /** This code is only accepted for monthly plans. */
  FREEMONTH: { benefitType: 'FreeOfCharge', measure: 'Months', value: 1 },
  /** Free live view for a camera. The server suggests it for certain devices. */
  [freeLiveView]: { benefitType: 'FreeOfChargeFeature', measure: 'Feature', value: features.LiveView.id },
  LATER10: 'PromoCodeDelayedApplying',
  OLD: 'PromoCodeExpired',
  USED: 'PromoCodeAlreadyActivated',
}

/** Codes that don't reduce the first charge, only later ones, with their discount in percent. */
const laterDiscounts: Readonly<Record<string, number>> = { LATER10: 10 }

export const laterDetails = (usedCodes: readonly string[]) =>
  usedCodes.flatMap(code => {
    const value = laterDiscounts[code]
    return value === undefined ? [] : { type: 'PercentageDiscount', value, code }
  })

/** Returns the benefit of a code. Throws a `Refusal` if it can't be used for a plan with this duration in months. */
export function checkCode(code: string, months = 1): Benefit {
  const benefit = Object.hasOwn(codes, code) ? codes[code] : undefined
  if (typeof benefit !== 'object') throw new Refusal(400, benefit ?? 'PromoCodeNotFound')
  if (benefit.measure === 'Months' && months !== 1) throw new Refusal(400, 'InvalidPromoCodeDuration')
  return benefit
}

/** Returns the total discount of these codes on a price. */
export const benefitOf = (usedCodes: readonly string[], price: number): number =>
  usedCodes.reduce((sum, code) => {
    const { benefitType, value } = checkCode(code)
    if (benefitType === 'FreeOfChargeFeature') return sum
    return sum + (benefitType === 'PercentageDiscount' ? (price * value) / 100 : price)
  }, 0)

export function codeToJson(code: string, price: number) {
  const yearMs = 365 * 86_400_000
  return {
    promoCodeId: Object.keys(codes).indexOf(code) + 1,
    code,
    startDate: new Date(Date.now() - yearMs).toISOString(),
    expirationDate: new Date(Date.now() + yearMs).toISOString(),
    status: 'Active',
    benefit: checkCode(code),
    basicSubscription: null,
    durationRestriction: null,
    lossValue: code === freeLiveView ? features.LiveView.price : benefitOf([code], price),
  }
}
