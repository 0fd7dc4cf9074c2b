import { expect, it, vi } from 'vitest'
import { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { getDateOfSeparateLiveViewCharge } from './plan_price_and_status'

it.each([
  ['a yearly plan', 12, 10, '2026-01-25'],
  ['a monthly plan', 1, 20, undefined],
  ['a monthly plan, with a server that is a day ahead', 1, 19, undefined],
])('finds the charge of live view that comes long before the plan’s: %s', (_, duration, reset, day) => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 15, 23) })
  const plan = CameraPlanModel.parse({
    finalPrice: 8,
    basicPlan: { id: 1, name: 'A', displayName: 'A', features: [{ featureId: 2, name: 'LiveView', price: 5 }] },
    featureExtensionSubscription: [2],
    cameraPlan: { duration, status: 'Active', daysTillLimitReset: reset, expirationDate: Date.UTC(2026, 1, 4) },
  })
  expect(getDateOfSeparateLiveViewCharge(plan)?.toString()).toBe(day)
  vi.useRealTimers()
})
