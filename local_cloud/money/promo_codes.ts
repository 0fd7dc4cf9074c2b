import { Refusal } from '../family'
import { features } from '../world/catalogue'

interface Benefit {
  readonly benefitType: string
  readonly measure: string
  readonly value: number
}

export const freeLiveView = 'FIRSTLIVE'

/** What can be typed in, and what it gives or why it doesn't. */
const codes: Readonly<Record<string, Benefit | string>> = {
  SEASON20: { benefitType: 'PercentageDiscount', measure: 'Percents', value: 20 },
  /** Of plans by the month. */
  FREEMONTH: { benefitType: 'FreeOfCharge', measure: 'Months', value: 1 },
  /** A camera's first live minutes. Only what brings it along offers it. */
  [freeLiveView]: { benefitType: 'FreeOfChargeFeature', measure: 'Feature', value: features.LiveView.id },
  LATER10: 'PromoCodeDelayedApplying',
  OLD: 'PromoCodeExpired',
  USED: 'PromoCodeAlreadyActivated',
}

/** In percent: what codes take off that count from the next charge on. */
const laterDiscounts: Readonly<Record<string, number>> = { LATER10: 10 }

export const laterDetails = (used: readonly string[]) =>
  used.flatMap(code => {
    const value = laterDiscounts[code]
    return value === undefined ? [] : { type: 'PercentageDiscount', value, code }
  })

/** `months` are those of the plan that it is for. */
export function checkCode(code: string, months = 1): Benefit {
  const known = Object.hasOwn(codes, code) ? codes[code] : undefined
  if (typeof known !== 'object') throw new Refusal(400, known ?? 'PromoCodeNotFound')
  if (known.measure === 'Months' && months !== 1) throw new Refusal(400, 'InvalidPromoCodeDuration')
  return known
}

/** What the codes take off a price. */
export const benefitOf = (used: readonly string[], price: number): number =>
  used.reduce((sum, code) => {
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
