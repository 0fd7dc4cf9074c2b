import { expect, it } from 'vitest'
import { buildPlanCardModel } from '../../models/plans/plan_card'
import { createPlan, createPlanPrice, createSubscription } from '../../testing/test_plans'
import {
  cameraTierFor,
  getDiscountedCameraPosition,
  getMultiDevicePriceTiers,
  getNextCameraPrice,
} from './additional_camera_price'

it('counts devices on both IDs of the same plan for its price tier', () => {
  const tiered = createPlan(1, [createPlanPrice(12, 8, { tiers: [{ cameraTier: 1, price: 8 }] })])
  const other = createPlan(11, [createPlanPrice(12, 8)])
  const all = [
    createSubscription(other, 12, { subscriptionUnixDatetime: 1 }),
    createSubscription(other, 12, { subscriptionUnixDatetime: 2 }),
  ]
  const own = createSubscription(tiered, 12, { subscriptionUnixDatetime: 3 })
  expect(cameraTierFor(tiered, 12, 'SCOUT', [...all, own], own)).toBe(3)
  expect(cameraTierFor(other, 12, 'SCOUT', all)).toBeUndefined()
})

it.each([
  ['a first camera', { price: 20, cameraTier: 1 }, '1st', undefined],
  ['a third camera', { price: 15, cameraTier: 3 }, '2nd to 3rd', 3],
  ['a sixth camera', { price: 11, cameraTier: 6 }, '4th and up', 6],
  ['the current plan, which has its own price', { price: 11, currentPrice: 15, cameraTier: 2 }, '2nd to 3rd', 2],
  ['a price that contradicts the count', { price: 15, cameraTier: 1 }, '2nd to 3rd', undefined],
  ['a price that isn’t in the list', { price: 9, cameraTier: 2 }, undefined, undefined],
  ['a free plan', { price: 0, cameraTier: 4 }, undefined, undefined],
])('marks the price that applies to %s', (_, { price: amount, ...options }, marked, place) => {
  const names = ['1st', '2nd to 3rd', '4th and up']
  const tiers = [11, 20, 15, 15].map((each, at) => ({ cameraTier: [4, 1, 2, 3][at], price: each }))
  for (const months of [1, 12]) {
    const ownPrice = 'currentPrice' in options ? { currentPrice: options.currentPrice * months } : {}
    const plan = createPlan(1, [createPlanPrice(months, amount, { tiers })])
    const card = buildPlanCardModel(plan, 'SCOUT', months, { ...options, ...ownPrice })
    if (!card) throw new Error('The plan has no card')
    const ranges = getMultiDevicePriceTiers(card)
    expect(ranges.map(({ first, last }) => [first, last])).toEqual([
      [1, 1],
      [2, 3],
      [4, undefined],
    ])
    expect(names[ranges.findIndex(({ applies }) => applies)]).toBe(marked)
    expect(getDiscountedCameraPosition(card)).toBe(place)
  }
})

it('derives the position from the price if only one position has it', () => {
  const tiers = [15, 12.5, 11].map((each, at) => ({ cameraTier: at + 1, price: each }))
  const positions = [15, 12.5, 11].map(amount => {
    const plan = createPlan(1, [createPlanPrice(1, amount, { tiers })])
    const card = buildPlanCardModel(plan, 'SCOUT', 1, { cameraTier: 1 })
    return card && getDiscountedCameraPosition(card)
  })
  expect(positions).toEqual([undefined, 2, undefined])
})

it.each([
  ['a first camera', 1, 20, undefined, 15],
  ['a camera that already has the lowest price', 1, 11, undefined, undefined],
  ['a current plan, whose catalog price is that of one more camera', 1, 15, 20, 15],
  ['a current yearly plan with the same price', 12, 15, 15, undefined],
])('finds the price of the next camera after %s', (_, months, catalogPrice, paidPrice, next) => {
  const tiers = [20, 15, 11].map((each, at) => ({ cameraTier: at + 1, price: each }))
  const currentPrice = paidPrice === undefined ? undefined : paidPrice * months
  const card = buildPlanCardModel(createPlan(1, [createPlanPrice(months, catalogPrice, { tiers })]), 'SCOUT', months, {
    currentPrice,
  })
  expect(card && getNextCameraPrice(card)).toBe(next)
})
