import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { operation } from '../../cloud/operation'
import { AppFailure } from '../../kernel/failure'
import { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { MemoryPreferences } from '../../platform/preferences'
import { Choices } from '../../storage/choices'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import { type Order, outcomeOf, Purchases } from './purchases'

const order: Order = { devices: ['cam'], planId: 3, months: 1 }
const on = (basicSubscriptionId: number, more = {}) =>
  CameraPlanModel.parse({ cameraPlan: { id: 1, status: 'Active', basicSubscriptionId, duration: 1 }, ...more })
const lost = new AppFailure('unreachable', 'the line broke')

function setUp(store = new MemoryPreferences()) {
  const send = vi.fn()
  const present = vi.fn(async () => on(1))
  const plans = { present, load: vi.fn(async () => {}) }
  const cameras = { refreshItem: vi.fn(async () => {}), refresh: vi.fn(async () => {}) }
  const choices = new Choices(store, new ClearCacheUseCase(store))
  const purchases = new Purchases({ send }, plans, cameras, choices)
  const pay = () => purchases.pay(order, 'Unlimited + for Creek', operation('PUT', '/plan'))
  return { send, present, purchases, pay, store }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('pays once however often the button is tapped', async () => {
  const { send, pay, purchases } = setUp()
  const first = pay()
  await expect(pay()).rejects.toMatchObject({ kind: 'cancelled' })
  await expect(first).resolves.toMatchObject({ outcome: 'paid' })
  expect(send).toHaveBeenCalledOnce()
  expect(purchases.open.value).toEqual([])
})

it.each([
  ['a line that breaks', lost],
  ['a gateway that speaks for the cloud', new AppFailure('outage', 'a page', { status: 502 })],
  ['no answer in time', new AppFailure('timedOut', 'nothing came')],
])('after %s it looks at the plan before anybody pays again', async (_, failure) => {
  const { send, present, pay } = setUp()
  send.mockRejectedValueOnce(failure)
  present.mockRejectedValueOnce(lost).mockResolvedValueOnce(on(1)).mockResolvedValueOnce(on(3))
  const paid = pay()
  await vi.advanceTimersByTimeAsync(10_000)
  await expect(paid).resolves.toEqual({ outcome: 'paid' })
  expect(send).toHaveBeenCalledOnce()
})

it('takes “not paid” for an answer after a minute only', async () => {
  const { send, pay, purchases } = setUp()
  send.mockRejectedValueOnce(lost)
  const ended = vi.fn()
  void pay().then(ended)
  await vi.advanceTimersByTimeAsync(55_000)
  expect([ended.mock.calls.length, purchases.openFor(['cam'])?.name]).toEqual([0, 'Unlimited + for Creek'])
  await vi.advanceTimersByTimeAsync(15_000)
  expect(ended).toHaveBeenCalledWith({ outcome: 'notPaid' })
})

it('knows of an open purchase after a restart', async () => {
  const { send, pay, purchases, store } = setUp()
  send.mockRejectedValueOnce(lost)
  pay().catch(() => {})
  await vi.advanceTimersByTimeAsync(100)
  purchases.dispose()

  const next = setUp(store)
  await expect(next.pay()).rejects.toMatchObject({ kind: 'cancelled' })
  next.present.mockResolvedValue(on(3))
  const [open] = next.purchases.open.value
  expect(open && (await next.purchases.settle(open))).toBe('paid')
  expect(next.purchases.open.value).toEqual([])
})

it('doesn’t guess what became of a purchase of days ago', async () => {
  const { send, pay, purchases, store } = setUp()
  send.mockRejectedValueOnce(lost)
  pay().catch(() => {})
  await vi.advanceTimersByTimeAsync(100)
  purchases.dispose()
  vi.setSystemTime(Date.now() + 3 * 24 * 60 * 60_000)
  const next = setUp(store)
  const [open] = next.purchases.open.value
  expect(open && (await next.purchases.settle(open))).toBe('untraceable')

  // More may have been bought since, from another phone.
  const packages = { order: { devices: ['cam'], transmissions: 30 }, name: '30 videos', at: open?.at ?? 0 }
  next.present.mockResolvedValue(on(1, { additionalTransmissions: 60 }))
  expect(await next.purchases.settle(packages)).toBe('untraceable')
})

it('doesn’t ask for ever about a device that is gone', async () => {
  const { send, present, pay, purchases } = setUp()
  send.mockRejectedValueOnce(lost)
  present.mockRejectedValue(new AppFailure('refused', 'no', { status: 404, code: 'DeviceDoesNotExist' }))
  await expect(pay()).resolves.toEqual({ outcome: 'untraceable' })
  expect(purchases.open.value).toEqual([])
})

it('gives a clear no at once, and a success that tells nothing for what it is', async () => {
  const { send, pay, purchases } = setUp()
  send.mockRejectedValueOnce(new AppFailure('refused', 'no', { status: 400, code: 'PaymentError' }))
  await expect(pay()).rejects.toMatchObject({ code: 'PaymentError' })
  expect(purchases.open.value).toEqual([])
  send.mockResolvedValueOnce(undefined)
  await expect(pay()).resolves.toMatchObject({ outcome: 'paid' })
})

it.each<[string, Partial<Order>, object, string]>([
  [
    'a smaller plan that begins later',
    { planId: 1, months: 1 },
    { cameraPlan: { basicSubscriptionId: 3, duration: 1, prolongationBasicSubscriptionId: 1 } },
    'paid',
  ],
  [
    'the plan at another duration',
    { planId: 3, months: 12 },
    { cameraPlan: { basicSubscriptionId: 3, duration: 1 } },
    'notPaid',
  ],
  [
    'a plan that is still paused',
    { planId: 3, months: 1 },
    { cameraPlan: { basicSubscriptionId: 3, duration: 1, status: 'Reactivation' } },
    'notPaid',
  ],
  ['fewer live minutes than ordered', { liveViewSeconds: 5400 }, { liveViewDuration: '01:00:00' }, 'notPaid'],
  ['as many as ordered', { liveViewSeconds: 5400 }, { liveViewDuration: '01:30:00' }, 'paid'],
  ['videos that were booked twice', { transmissions: 30 }, { additionalTransmissions: 60 }, 'paidMore'],
])('finds out what became of %s', (_, wanted, plan, outcome) => {
  expect(outcomeOf({ devices: ['cam'], ...wanted }, CameraPlanModel.parse(plan))).toBe(outcome)
})
