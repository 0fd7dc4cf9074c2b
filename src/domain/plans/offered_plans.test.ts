import { expect, it } from 'vitest'
import { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { BasicCameraPlanModel } from '../../models/plans/basic_camera_plan_model'
import { getOfferedPlans, getPreselectedPlan, hasSmallerPlan, isPlanUpgrade } from './offered_plans'

const price = (duration: number, amount: number, more = {}) => ({
  duration,
  price: amount,
  deviceSubscriptionType: ['SCOUT'],
  ...more,
})
const basic = (id: number, prices: object[], more = {}) =>
  BasicCameraPlanModel.parse({ id, name: `${id}`, displayName: `${id}`, prices, ...more })
const subscribedTo = (plan: BasicCameraPlanModel, duration: number, more = {}) =>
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
  const plan = subscribedTo(currentPlan, 1)
  const cards = getOfferedPlans({ catalogue, category: 'SCOUT', currentPlan: plan, all: [] })
  expect(cards.map(({ id }) => id).sort()).toEqual([4, 5, 6])
  expect(getPreselectedPlan(cards, plan)).toMatchObject({ id: 4, currentPrice: 8 })
  expect(cards.filter(card => isPlanUpgrade(card, plan)).map(({ id }) => id)).toEqual([6])
  expect(
    getOfferedPlans({ catalogue, category: 'SCOUT', currentPlan: subscribedTo(basic(9, [price(1, 1)]), 1), all: [] }),
  ).toEqual([])
})

it('doesn’t call another billing period of the same plan smaller', () => {
  expect(hasSmallerPlan(subscribedTo(currentPlan, 1))).toBe(true)
  const yearly = { subscriptionId: 4, duration: 1, transition: 'Downgrade' }
  expect(hasSmallerPlan(subscribedTo(basic(4, [price(12, 8, { transitions: [yearly] })]), 12))).toBe(false)
})

it('offers all plans to a device without one', () => {
  const cards = getOfferedPlans({ catalogue, category: 'SCOUT', all: [] })
  expect(cards.map(({ id, duration }) => [id, duration])).toEqual([
    [6, 'annual'],
    [4, 'monthly'],
    [5, 'monthly'],
  ])
})
