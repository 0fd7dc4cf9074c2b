import { expect, it } from 'vitest'
import { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { BasicCameraPlanModel } from '../../models/plans/basic_camera_plan_model'
import { buildPlanCardModel } from '../../models/plans/plan_card'
import {
  cameraTierFor,
  getCameraCountForDiscount,
  getMultiDevicePriceTiers,
  getOfferedPlans,
  getPreselectedPlan,
  isPlanUpgrade,
} from './offered_plans'

const price = (duration: number, amount: number, more = {}) => ({
  duration,
  price: amount,
  deviceSubscriptionType: ['SCOUT'],
  ...more,
})
const basic = (id: number, prices: object[], more = {}) =>
  BasicCameraPlanModel.parse({ id, name: `${id}`, displayName: `${id}`, prices, ...more })
const on = (plan: BasicCameraPlanModel, duration: number, more = {}) =>
  CameraPlanModel.parse({
    basicPlan: plan,
    finalPrice: 8,
    cameraPlan: { basicSubscriptionId: plan.id, duration, ...more },
  })

const transitions = [
  { subscriptionId: 5, duration: 1, transition: 'Downgrade' },
  { subscriptionId: 6, duration: 12, transition: 'Update' },
]
const currentPlan = basic(4, [price(1, 8, { transitions })])
const catalogue = [currentPlan, basic(5, [price(1, 5)]), basic(6, [price(12, 10)])]

it('offers the current plan and those that it can be changed to', () => {
  const plan = on(currentPlan, 1)
  const cards = getOfferedPlans({ catalogue, category: 'SCOUT', currentPlan: plan, all: [] })
  expect(cards.map(({ id }) => id).sort()).toEqual([4, 5, 6])
  expect(getPreselectedPlan(cards, plan)).toMatchObject({ id: 4, currentPrice: 8 })
  expect(cards.filter(card => isPlanUpgrade(card, plan)).map(({ id }) => id)).toEqual([6])
  expect(
    getOfferedPlans({ catalogue, category: 'SCOUT', currentPlan: on(basic(9, [price(1, 1)]), 1), all: [] }),
  ).toEqual([])
})

it('offers all plans to a device without one', () => {
  const cards = getOfferedPlans({ catalogue, category: 'SCOUT', all: [] })
  expect(cards.map(({ id, duration }) => [id, duration])).toEqual([
    [6, 'annual'],
    [4, 'monthly'],
    [5, 'monthly'],
  ])
})

it('counts devices on both IDs of the same plan for its price tier', () => {
  const tiered = basic(1, [price(12, 8, { tiers: [{ cameraTier: 1, price: 8 }] })])
  const other = basic(11, [price(12, 8)])
  const all = [on(other, 12, { subscriptionUnixDatetime: 1 }), on(other, 12, { subscriptionUnixDatetime: 2 })]
  const own = on(tiered, 12, { subscriptionUnixDatetime: 3 })
  expect(cameraTierFor(tiered, 12, 'SCOUT', [...all, own], own)).toBe(3)
  expect(cameraTierFor(other, 12, 'SCOUT', all)).toBeUndefined()
})

it.each([
  ['a first camera', { price: 20, cameraTier: 1 }, '1st', undefined],
  ['a third camera', { price: 15, cameraTier: 3 }, '2nd to 3rd', 3],
  ['a sixth camera', { price: 11, cameraTier: 6 }, '4th and up', 6],
  ['the current plan, which has its own price', { price: 11, currentPrice: 15, cameraTier: 2 }, '2nd to 3rd', 2],
  ['a price that contradicts the count', { price: 11, cameraTier: 1 }, '4th and up', 4],
  ['a price that isn’t in the list', { price: 9, cameraTier: 2 }, undefined, undefined],
  ['a free plan', { price: 0, cameraTier: 4 }, undefined, undefined],
])('marks the price that applies to %s', (_, { price: amount, ...options }, marked, place) => {
  const names = ['1st', '2nd to 3rd', '4th and up']
  const tiers = [11, 20, 15, 15].map((each, at) => ({ cameraTier: [4, 1, 2, 3][at], price: each }))
  for (const months of [1, 12]) {
    const ownPrice = 'currentPrice' in options ? { currentPrice: options.currentPrice * months } : {}
    const plan = basic(1, [price(months, amount, { tiers })])
    const card = buildPlanCardModel(plan, 'SCOUT', months, { ...options, ...ownPrice })
    if (!card) throw new Error('The plan has no card')
    const ranges = getMultiDevicePriceTiers(card)
    expect(ranges.map(({ first, last }) => [first, last])).toEqual([
      [1, 1],
      [2, 3],
      [4, undefined],
    ])
    expect(names[ranges.findIndex(({ applies }) => applies)]).toBe(marked)
    expect(getCameraCountForDiscount(card)).toBe(place)
  }
})
