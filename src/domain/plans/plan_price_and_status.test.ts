import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { getAmountDueOnDate, getDateOfSeparateLiveViewCharge } from './plan_price_and_status'

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 0, 15, 23) }))
afterEach(() => void vi.useRealTimers())

/** A plan for $8 a month, with live view for $5, that is paid until February 4. */
const planWith = (subscription: object) =>
  CameraPlanModel.parse({
    finalPrice: 8,
    basicPlan: { id: 1, name: 'A', displayName: 'A', features: [{ featureId: 2, name: 'LiveView', price: 5 }] },
    featureExtensionSubscription: [2],
    cameraPlan: { duration: 1, status: 'Active', expirationDate: Date.UTC(2026, 1, 4), ...subscription },
  })

it.each([
  ['a yearly plan', { duration: 12, daysTillLimitReset: 10 }, '2026-01-25'],
  [
    'a yearly plan that will change',
    { duration: 12, daysTillLimitReset: 10, status: 'DowngradingActive' },
    '2026-01-25',
  ],
  ['an unpaid plan', { duration: 12, daysTillLimitReset: 10, status: 'ActiveNotPaid' }, undefined],
  ['a monthly plan', { daysTillLimitReset: 20 }, undefined],
  ['a monthly plan, with a server that is a day ahead', { daysTillLimitReset: 19 }, undefined],
])('finds the charge of live view that comes long before the plan’s: %s', (_, subscription, day) => {
  expect(getDateOfSeparateLiveViewCharge(planWith(subscription))?.toString()).toBe(day)
})

it.each([
  ['the plan and live view', { daysTillLimitReset: 20 }, '2026-02-04', 13],
  ['live view of a yearly plan', { duration: 12, daysTillLimitReset: 10 }, '2026-01-25', 5],
  [
    'live view of a yearly plan that will change',
    { duration: 12, daysTillLimitReset: 10, status: 'DowngradingActive' },
    '2026-01-25',
    5,
  ],
  ['a plan that changes to another one', { prolongationBasicSubscriptionId: 2 }, '2026-02-04', undefined],
  ['a plan that changes to another period', { prolongationDuration: 12 }, '2026-02-04', undefined],
  ['a plan that pauses', { daysTillLimitReset: 20, status: 'ExpiringActive' }, '2026-02-04', undefined],
])('knows the amount that is due for %s', (_, subscription, day, amount) => {
  const plans = [{ plan: planWith(subscription), category: '' }]
  expect(getAmountDueOnDate(Temporal.PlainDate.from(day), undefined, plans)).toBe(amount)
})
