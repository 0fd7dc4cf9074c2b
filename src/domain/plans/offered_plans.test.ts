import { expect, it } from 'vitest'
import type { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { createPlan, createPlanPrice, createSubscription } from '../../testing/test_plans'
import {
  getOfferedPlans,
  getPreselectedPlan,
  getYearlyBillingSavingPercent,
  hasSmallerPlan,
  isPlanUpgrade,
} from './offered_plans'

const transitions = [
  { subscriptionId: 5, duration: 1, transition: 'Downgrade' },
  { subscriptionId: 6, duration: 12, transition: 'Update' },
]
const currentPlan = createPlan(4, [createPlanPrice(1, 8, { transitions })])
const catalogue = [currentPlan, createPlan(5, [createPlanPrice(1, 5)]), createPlan(6, [createPlanPrice(12, 10)])]

it('offers the current plan and those that it can be changed to', () => {
  const plan = createSubscription(currentPlan, 1)
  const cards = getOfferedPlans({ catalogue, category: 'SCOUT', currentPlan: plan, all: [] })
  expect(cards.map(({ id }) => id).sort()).toEqual([4, 5, 6])
  expect(getPreselectedPlan(cards, plan)).toMatchObject({ id: 4, currentPrice: 8 })
  expect(cards.filter(card => isPlanUpgrade(card, plan)).map(({ id }) => id)).toEqual([6])
  expect(
    getOfferedPlans({
      catalogue,
      category: 'SCOUT',
      currentPlan: createSubscription(createPlan(9, [createPlanPrice(1, 1)]), 1),
      all: [],
    }),
  ).toEqual([])
})

it('shows what the user pays for a bundle with more devices than its price includes', () => {
  const prices = [createPlanPrice(1, 7), createPlanPrice(1, 7, { isAdditionalCameraPrice: true })]
  const bundlePrice = { price: 21, basicCountOfCameraSubscriptionInBundle: 3 }
  const bundle = createPlan(4, prices, { bundleInfo: { numberDevicesInBundle: 4, bundlePrice } })
  const plan = createSubscription({ ...bundle, prices: currentPlan.prices }, 1)
  const cards = getOfferedPlans({
    catalogue: [bundle],
    category: 'SCOUT',
    currentPlan: { ...plan, finalPrice: 0 },
    all: [],
  })
  expect(cards).toMatchObject([{ id: 4, currentPrice: 28 }])
})

it('doesn’t call another billing period of the same plan smaller', () => {
  expect(hasSmallerPlan(createSubscription(currentPlan, 1))).toBe(true)
  const yearly = { subscriptionId: 4, duration: 1, transition: 'Downgrade' }
  expect(
    hasSmallerPlan(createSubscription(createPlan(4, [createPlanPrice(12, 8, { transitions: [yearly] })]), 12)),
  ).toBe(false)
})

it('compares yearly billing with what the user pays for the plan now', () => {
  const plan = createPlan(4, [createPlanPrice(1, 8), createPlanPrice(12, 6)])
  const savingsOf = (currentPlan: CameraPlanModel | undefined) =>
    getOfferedPlans({ catalogue: [plan], category: 'SCOUT', all: [] }).map(card => [
      card.duration,
      getYearlyBillingSavingPercent(card, currentPlan),
    ])
  expect(savingsOf(undefined)).toEqual([
    ['annual', 25],
    ['monthly', 0],
  ])
  expect(savingsOf({ ...createSubscription(plan, 1), finalPrice: 9 })).toEqual([
    ['annual', 33],
    ['monthly', 0],
  ])
})

it('offers all plans to a device without one', () => {
  const cards = getOfferedPlans({ catalogue, category: 'SCOUT', all: [] })
  expect(cards.map(({ id, duration }) => [id, duration])).toEqual([
    [6, 'annual'],
    [4, 'monthly'],
    [5, 'monthly'],
  ])
})
