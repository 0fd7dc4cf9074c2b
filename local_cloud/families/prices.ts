import { forUsers, ok, Refusal, type UserCall } from '../family'
import { benefitOf, checkCode, codeToJson, freeLiveView } from '../money/promo_codes'
import { type PlanChange, periodPriceWithVat, type Quote, quote, withVat } from '../money/quotes'
import { marketFor, paymentsOf } from '../money/wallets'
import { cents, type FeatureName, features, offerOf, vatOf } from '../world/plan_catalog'
import { monthsLater } from '../world/plans'
import { devicesNamed, ownDevices, requireDevice } from './devices'

/** Price of a package of thirty additional videos, without VAT. */
export const packagePrice = 6

/**
 * Returns the monthly price of `count` devices that are added to the user's bundle, the first month's discount and the
 * amount due, with VAT. The first devices start the bundle and pay its basic price.
 */
export function bundleQuote(call: UserCall, count: number, promoCodes: readonly string[]) {
  const { id, bundle, month } = offerOf(4)
  if (!bundle) throw new RangeError('The bundle has no price')
  const market = marketFor(call, call.user)
  const hasBundle = ownDevices(call).some(({ plan }) => plan?.basicId === id)
  const additionalCount = hasBundle ? count : Math.max(0, count - bundle.size)
  const price = (hasBundle ? 0 : bundle.price) + additionalCount * (month + market.markUp)
  const promo = Math.min(price, benefitOf(promoCodes, price))
  const [regular, discount] = [withVat(price, market), withVat(promo, market)]
  return { regular, discount, due: cents(regular - discount) }
}

function summary(call: UserCall, planChange: PlanChange, price: Quote) {
  const market = marketFor(call, call.user)
  const gross = (amount: number) => withVat(amount, market)
  const vat = (amount: number, grossAmount = gross(amount)) => {
    const { vatRate } = market
    return vatRate ? { netAmount: amount, vatRate, vatAmount: cents(grossAmount - amount), grossAmount } : undefined
  }
  const { feature, credit, promo, dueWithVat, kind, regular, nextAt } = price
  const isNow = kind === 'changes'
  const amount = cents(regular - promo - credit)
  const regularWithVat = periodPriceWithVat(regular, planChange.duration, market)
  const promoWithVat = gross(promo)
  // If the new plan starts later, it's due on the same day as the device's current live view. The next charge then
  // includes both.
  const isContinued = kind === 'later' && planChange.device.plan?.hasLiveView
  const isWithLiveView = isContinued || (planChange.feature === 'LiveView' && planChange.duration === 1)
  const liveView = isWithLiveView ? features.LiveView.price + market.markUp : 0
  // A promo code reduces the first charge for the new plan. If the new plan only starts later, nothing is deducted
  // from today's charge. Instead, the user's next charge is reduced.
  const isPromoNext = kind === 'later'
  const next = cents(regularWithVat + gross(liveView) - (isPromoNext ? promoWithVat : 0))
  return {
    immediatelyPaymentAmount: dueWithVat,
    immediatelyPaymentVatAmount: market.vatRate ? cents(dueWithVat - dueWithVat / (1 + market.vatRate / 100)) : null,
    discountAmount: cents(gross(credit) + promoWithVat),
    partialFeeDiscount: gross(credit),
    promoCodeDiscount: promoWithVat,
    nextTransaction: next,
    nextTransactionVatPriceInfo: vat(regular + liveView - (isPromoNext ? promo : 0), next),
    nextTransactionDate: nextAt,
    details: [
      ...(kind === 'stays'
        ? []
        : [
            {
              physicalDeviceIdentifier: planChange.device.key,
              amount,
              discountAmount: cents(credit + promo),
              amountVatPriceInfo: vat(amount, cents(regularWithVat - promoWithVat - gross(credit))),
              discountVatPriceInfo: vat(cents(credit + promo), cents(gross(credit) + promoWithVat)),
              promoCodeDiscount: promoWithVat,
              date: isNow ? Date.now() : nextAt,
              nextTransactionDate: nextAt,
              billingTrigger: isNow ? 'Immediately' : 'Date',
              subscriptionType: 'CameraSubscription',
              basicSubscriptionId: planChange.basicId,
              promoCodes: planChange.promoCodes ?? [],
              additionalPhotos: 0,
              additionalMonths: 0,
              regularAmount: regular,
            },
          ]),
      ...(feature > 0
        ? [
            {
              physicalDeviceIdentifier: planChange.device.key,
              amount: feature,
              discountAmount: 0,
              amountVatPriceInfo: vat(feature),
              date: Date.now(),
              nextTransactionDate: monthsLater(Date.now(), 1),
              billingTrigger: 'Immediately',
              subscriptionType: 'CameraFeature',
              basicSubscriptionId: planChange.basicId,
              additionalPhotos: 0,
              additionalMonths: 0,
              regularAmount: feature,
            },
          ]
        : []),
    ],
  }
}

interface PromoCodeRequest {
  readonly cameraSubscription: {
    readonly targetBasicSubscriptionId: number
    readonly physicalDeviceIdentifier?: string
    readonly duration: number
  }
  readonly promoCode: string
}

const checkPromoCode = (call: UserCall) => {
  const { cameraSubscription, promoCode } = call.body as PromoCodeRequest
  const { targetBasicSubscriptionId: plan, duration } = cameraSubscription
  checkCode(promoCode, duration)
  const [device] = devicesNamed(call, [cameraSubscription.physicalDeviceIdentifier ?? ''])
  if (device?.plan?.promoCodes.includes(promoCode)) throw new Refusal(400, 'PromoCodeAlreadyActivated')
  return ok(codeToJson(promoCode, offerOf(plan).month * duration))
}

/** Quotes for plans, bundles and video packages, and checks of promo codes. Nothing is charged here. */
export default forUsers({
  'GET /api/v2/subscription-management/price': call => {
    const parameter = (key: string) => call.query.get(`CameraSubscription.${key}`) ?? ''
    const device = requireDevice(call, parameter('PhysicalDeviceIdentifier'), 'manage')
    const packages = Number(call.query.get('UserFeature.UserPackageCount') ?? 0)
    if (packages > 0) {
      const market = marketFor(call, call.user)
      const net = packages * (packagePrice + market.markUp)
      const price = vatOf(net, market)
      return ok({
        immediatelyPaymentAmount: price?.grossAmount ?? net,
        immediatelyPaymentVatAmount: price?.vatAmount,
        details: [],
      })
    }
    const feature = parameter('CameraFeatures[0].FeatureName')
    const planChange: PlanChange = {
      device,
      basicId: Number(parameter('TargetBasicSubscriptionId')),
      duration: Number(parameter('Duration') || 1),
      feature: Object.hasOwn(features, feature) ? (feature as FeatureName) : undefined,
      promoCodes: call.query.getAll('PromoCodes[]'),
    }
    return ok(summary(call, planChange, quote(call, planChange)))
  },
  'GET /api/v4/subscription-management/bundle/price': call => {
    const keys = call.query.getAll('physicalDeviceIdentifiers[]').map(key => requireDevice(call, key, 'manage').key)
    const promoCodes = call.query.getAll('promoCodes[]')
    const { regular, discount, due } = bundleQuote(call, keys.length, promoCodes)
    const { vatRate } = marketFor(call, call.user)
    return ok({
      immediatelyPaymentAmount: due,
      immediatelyPaymentVatAmount: vatRate ? cents(due - due / (1 + vatRate / 100)) : null,
      promoCodeDiscount: discount,
      nextTransaction: regular,
      nextTransactionDate: monthsLater(Date.now(), 1),
      details: [
        {
          amount: due,
          discountAmount: discount,
          promoCodeDiscount: discount,
          promoCodes,
          date: Date.now(),
          billingTrigger: 'Immediately',
          subscriptionType: 'CameraSubscriptionBundle',
          basicSubscriptionId: 4,
          additionalPhotos: 0,
          additionalMonths: 0,
          regularAmount: regular,
          devicePaymentDetails: keys.map(key => ({ physicalDeviceId: key, amount: cents(regular / keys.length) })),
        },
      ],
    })
  },
  'POST /api/v2/subscription-management/validate-promo-code': checkPromoCode,
  'POST /api/v4/subscription-management/bundle/validate-promo-code': checkPromoCode,
  'PUT /api/v1/subscription-management/camera-subscriptions/events-participation': call => {
    const { physicalDeviceIdentifier: key } = call.body as { physicalDeviceIdentifier: string }
    const hasGift = paymentsOf(call).gifts.has(requireDevice(call, key).name)
    return ok(hasGift ? [{ id: 1, promoCodes: [codeToJson(freeLiveView, 0)] }] : [])
  },
})
