/*
 * Checks how catalog plans become cards: which price entry is picked, how a year is totalled, how
 * VAT and bundles change the amount, and how cards sort. The helpers build a raw price, parse a
 * plan through the real schema and unwrap its card, so each test states only the fields it depends
 * on.
 */
import { expect, it } from 'vitest'
import { BasicCameraPlanModel } from './basic_camera_plan_model'
import { buildPlanCardList, buildPlanCardModel, comparePlanCards, displayPrice, getPlanVatAmount } from './plan_card'

const price = (duration: number, amount: number, more = {}) => ({
  duration,
  price: amount,
  deviceSubscriptionType: ['SCOUT'],
  ...more,
})
const plan = (prices: object[], more = {}) =>
  BasicCameraPlanModel.parse({ id: 1, name: 'A', displayName: 'A', prices, ...more })
const card = (basic: BasicCameraPlanModel, months = 1) => {
  const built = buildPlanCardModel(basic, 'SCOUT', months)
  if (!built) throw new Error('There is no card')
  return built
}

// The 99 entry comes first but is for another category, the 6-month price maps to no plan
// duration, and the replaced plan is dropped. Savings are 12 × 10 − 12 × 8 = 24.
it('uses the price for the duration and the kind of device', () => {
  const other = { duration: 1, price: 99, deviceSubscriptionType: ['FEEDER'] }
  const basic = plan([other, price(1, 10), price(12, 8), price(6, 9)])
  const cards = buildPlanCardList([basic, plan([price(1, 3)], { prolongationId: 5 })], 'SCOUT')
  expect(cards.map(({ duration, price, annualSavings }) => [duration, price, annualSavings])).toEqual([
    ['monthly', 10, 0],
    ['annual', 96, 24],
  ])
  // Without a monthly price there is nothing to compare with, so savings stay 0 instead of
  // becoming −96.
  expect(card(plan([price(12, 8)]), 12).annualSavings).toBe(0)
})

// The gross price gives 12 × 9.6 = 115.2, of which 115.2 × 20 / 120 = 19.2 is VAT.
it('includes VAT in a yearly price if the server reports any', () => {
  const vatPriceInfo = { netAmount: 8, vatRate: 20, vatAmount: 1.6, grossAmount: 9.6 }
  const annual = card(plan([price(12, 8, { vatPriceInfo })]), 12)
  expect(displayPrice(annual)).toBeCloseTo(115.2)
  expect(getPlanVatAmount(annual)).toBeCloseTo(19.2)
  expect(displayPrice(card(plan([price(12, 8)]), 12))).toBe(96)
})

it.each([
  [0, 21],
  [null, 21],
  [2, 8],
  [3, 7],
  [5, 7],
])('with %s devices in a bundle for 3, another one costs %i', (numberDevicesInBundle, expected) => {
  const bundlePrice = { basicCountOfCameraSubscriptionInBundle: 3, price: 21 }
  // With 2 devices the bundle still has room, so the regular 8 applies; from 3 on, the additional
  // price of 7 does. The yearly card ignores the count: 12 × 6 = 72.
  const prices = [price(1, 8, { isAdditionalCameraPrice: false }), price(1, 7, { isAdditionalCameraPrice: true })]
  const bundle = plan([...prices, price(12, 6)], { bundleInfo: { numberDevicesInBundle, bundlePrice } })
  expect([card(bundle).price, card(bundle, 12).price]).toEqual([expected, 72])
})

// The prices run against the expected order, so sorting by price alone would fail. An empty
// `bundleInfo` is enough to make a plan a bundle.
it('sorts plans with price tiers first and bundles last', () => {
  const tiered = card(plan([price(1, 1, { tiers: [{ cameraTier: 1, price: 1 }] })]))
  const ordinary = card(plan([price(1, 5)]))
  const bundle = card(plan([price(1, 50)], { bundleInfo: {} }))
  expect([bundle, ordinary, tiered].sort(comparePlanCards)).toEqual([tiered, ordinary, bundle])
})
