/*
 * Exercises the purchase processor against a mocked cloud, mocked plan loading, in-memory storage
 * and a fake clock. Most tests build one phone with `setUp`, start a purchase, move the clock
 * forward and then compare the outcome, the requests that were sent and the purchases still
 * pending. Handing the same durable store to a second `setUp` plays the part of a restart or of
 * another window, since the store is what both share. The table at the end skips the processor and
 * checks directly how an outcome is derived from a plan.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type ApiCall, defineApiCall } from '../../cloud/api_call'
import type { CloudProvider } from '../../cloud/cloud_provider'
import { AppFailure } from '../../kernel/failure'
import { ServerData } from '../../kernel/server_data'
import { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { InMemorySynchronousStorage } from '../../platform/synchronous_storage'
import { InMemoryDurableStore } from '../../storage/in_memory_durable_store'
import { waitMilliseconds } from '../../utils/wait_milliseconds'
import { PendingPaymentStore } from './pending_payment_store'
import { inferPurchaseOutcomeFromPlan, type PendingPurchase, type PurchaseOrder } from './purchase_order'
import { PurchaseProcessor } from './purchases'

/**
 * Orders plan 3, while `loadPlan` returns plan 1 by default. A check of the plan therefore says
 * “not paid” until a test makes it return `subscribedTo(3)`.
 */
const order: PurchaseOrder = { devices: ['cam'], planId: 3, months: 1 }
const subscribedTo = (basicSubscriptionId: number, more = {}) =>
  CameraPlanModel.parse({ cameraPlan: { id: 1, status: 'Active', basicSubscriptionId, duration: 1 }, ...more })
/**
 * Has the same feature id, 2, as `followUps.endsLiveView`, so this is a plan from which live view
 * hasn't been removed.
 */
const withLiveView = subscribedTo(1, {
  basicPlan: { id: 1, name: 'A', displayName: 'A', features: [{ featureId: 2, name: 'LiveView', price: 5 }] },
  featureExtensionSubscription: [2],
})
/**
 * Carries no answer from the server, so the payment may or may not have arrived. The processor has
 * to look at the plan to find out.
 */
const lost = new AppFailure('unreachable', 'the connection broke')

/**
 * Pass an existing store to simulate a restart or a second window, and another user to simulate a
 * different account on the same phone.
 */
function setUp(durableStore = new InMemoryDurableStore(), user = '1') {
  // Resolves to undefined by default, which the processor accepts as a successful payment. Tests
  // override it to lose, refuse or delay a request.
  const send = vi.fn(async (_: ApiCall<unknown>): Promise<unknown> => undefined)
  const loadPlan = vi.fn(async () => subscribedTo(1))
  // Both ways to get a plan use the same mock, so a changed `loadPlan` applies to the checks as
  // well as to the refresh after a purchase.
  const plans = { fetchCurrent: loadPlan, request: () => new ServerData<CameraPlanModel | undefined>(loadPlan) }
  const cameras = { refreshItem: vi.fn(async () => true), request: new ServerData(async () => {}) }
  const payments = new PendingPaymentStore(durableStore, Promise.resolve(user))
  const purchases = new PurchaseProcessor({ send: send as CloudProvider['send'] }, plans, cameras, payments)
  // The path `/plan` lets tests tell the payment from the requests that change live view or redeem
  // a code.
  const pay = () => purchases.pay(order, 'Unlimited + for Creek', defineApiCall('PUT', '/plan'))
  return { send, loadPlan, purchases, pay, durableStore }
}

/** The storage of a phone on which the app was closed after it had sent a purchase. */
function storeWith(payment: PendingPurchase): InMemoryDurableStore {
  const storage = new InMemorySynchronousStorage()
  // Writes the stored form directly, without a processor. The owner must match the default user of
  // `setUp`, or the purchase wouldn't be shown to that user.
  storage.set('durable.purchases', JSON.stringify([{ owner: '1', payment }]))
  return new InMemoryDurableStore(storage)
}

// Waiting for a result takes up to minutes. The fake clock also stands still between advances, so
// purchases started together get the same `Date.now()`.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('pays once, however often the button is tapped', async () => {
  const { send, pay, purchases } = setUp()
  // Not awaited, so that the second tap comes while the first purchase is still pending.
  const first = pay()
  await expect(pay()).resolves.toEqual({ outcome: 'otherPayment' })
  await expect(first).resolves.toMatchObject({ outcome: 'paid' })
  expect(send).toHaveBeenCalledOnce()
  expect(purchases.pending.value).toEqual([])
})

// Both orders start with the same `at`, say 1000, and the second is moved to 1001. With equal
// times, it would be given the shared result of the first, and its own request would never be
// sent.
it('pays for videos from two cameras, even if they are ordered in the same millisecond', async () => {
  const { send, purchases } = setUp()
  const orderVideo = (device: string) =>
    purchases.pay({ devices: [device], video: {} }, `The video from ${device}`, defineApiCall('POST', `/${device}`))
  await expect(Promise.all([orderVideo('creek'), orderVideo('pond')])).resolves.toMatchObject([
    { outcome: 'paid' },
    { outcome: 'paid' },
  ])
  expect(send.mock.calls.map(([{ path }]) => path)).toEqual(['/creek', '/pond'])
})

it.each([
  ['a lost connection', lost],
  ['a gateway error', new AppFailure('outage', 'a page', { status: 502 })],
  ['a timeout', new AppFailure('timedOut', 'nothing came')],
])('checks the plan instead of paying again after %s', async (_, failure) => {
  const { send, loadPlan, pay } = setUp()
  send.mockRejectedValueOnce(failure)
  // The three checks are inconclusive in different ways before the last one settles it: the first
  // can't load the plan, the second sees plan 1, which counts as unclear while the payment is
  // pending, and the third sees plan 3.
  loadPlan.mockRejectedValueOnce(lost).mockResolvedValueOnce(subscribedTo(1)).mockResolvedValueOnce(subscribedTo(3))
  const paid = pay()
  await vi.advanceTimersByTimeAsync(10_000)
  await expect(paid).resolves.toMatchObject({ outcome: 'paid' })
  expect(send).toHaveBeenCalledOnce()
})

it('reports “not paid” only after two minutes', async () => {
  const { send, pay, purchases } = setUp()
  send.mockRejectedValueOnce(lost)
  const ended = vi.fn()
  void pay().then(ended)
  await vi.advanceTimersByTimeAsync(110_000)
  // After 110 seconds, the caller has no result yet, and the purchase still blocks the same order.
  expect([ended.mock.calls.length, purchases.findConflict(order)?.name]).toEqual([0, 'Unlimited + for Creek'])
  await vi.advanceTimersByTimeAsync(20_000)
  expect(ended).toHaveBeenCalledWith({ outcome: 'notPaid', failedFollowUp: undefined })
})

it('remembers a pending purchase after a restart', async () => {
  const { send, pay, purchases, durableStore } = setUp()
  send.mockRejectedValueOnce(lost)
  // `dispose` ends the wait with a `cancelled` failure, which would otherwise be an unhandled
  // rejection.
  pay().catch(() => {})
  // Long enough to store the purchase and lose the request, but too short to reach a result.
  await vi.advanceTimersByTimeAsync(100)
  purchases.dispose()

  const next = setUp(durableStore)
  // Pays without waiting for `load`. The conflict is found anyway, because `pay` looks at the
  // stored purchases while it adds its own.
  await expect(next.pay()).resolves.toEqual({ outcome: 'otherPayment' })
  next.loadPlan.mockResolvedValue(subscribedTo(3))
  const [open] = await next.purchases.load()
  expect(open && (await next.purchases.waitForOutcome(open))).toMatchObject({ outcome: 'paid' })
  expect(next.purchases.pending.value).toEqual([])
})

it('reports a purchase from days ago as untraceable', async () => {
  const { send, pay, purchases, durableStore } = setUp()
  send.mockRejectedValueOnce(lost)
  pay().catch(() => {})
  await vi.advanceTimersByTimeAsync(100)
  purchases.dispose()
  // Three days exceed the 24 hours in which a plan can prove a result. Plan 1 instead of 3 then
  // means “untraceable” rather than “not paid”.
  vi.setSystemTime(Date.now() + 3 * 24 * 60 * 60_000)
  const next = setUp(durableStore)
  const [open] = await next.purchases.load()
  const outcome = open && next.purchases.waitForOutcome(open)
  await vi.advanceTimersByTimeAsync(130_000)
  expect(await outcome).toMatchObject({ outcome: 'untraceable' })

  // Days later, a higher number of videos doesn't prove the purchase: more may have been bought from another phone.
  const packages = { order: { devices: ['cam'], transmissions: 30 }, name: '30 videos', at: open?.at ?? 0 }
  const later = setUp(storeWith(packages))
  // The plan has 60 videos, although 30 were ordered. The age of the purchase is considered before
  // the fallback to `paidMore`, so the surplus isn't taken for a double payment.
  later.loadPlan.mockResolvedValue(subscribedTo(1, { additionalTransmissions: 60 }))
  const laterOutcome = later.purchases.waitForOutcome(packages)
  await vi.advanceTimersByTimeAsync(130_000)
  expect(await laterOutcome).toMatchObject({ outcome: 'untraceable' })
})

it('stops checking the plan of a device that was removed', async () => {
  const { send, loadPlan, pay, purchases } = setUp()
  send.mockRejectedValueOnce(lost)
  // This code ends the wait even while the payment is pending, so the test needn't advance the
  // clock. Other errors of a check leave the result unclear.
  loadPlan.mockRejectedValue(new AppFailure('refused', 'no', { status: 404, code: 'DeviceDoesNotExist' }))
  await expect(pay()).resolves.toMatchObject({ outcome: 'untraceable' })
  expect(purchases.pending.value).toEqual([])
})

it('reports a refusal immediately, and accepts an empty response as success', async () => {
  const { send, pay, purchases } = setUp()
  send.mockRejectedValueOnce(new AppFailure('refused', 'no', { status: 400, code: 'PaymentError' }))
  await expect(pay()).resolves.toMatchObject({ outcome: 'refused', refusal: { code: 'PaymentError' } })
  expect(purchases.pending.value).toEqual([])
  // The refused purchase is no longer pending, so the same order can be paid again at once.
  send.mockResolvedValueOnce(undefined)
  await expect(pay()).resolves.toMatchObject({ outcome: 'paid' })
})

it.each([
  ['refused', 1],
  ['paid', 3],
])(
  'checks the plan if the promo code is already used, since the browser may have repeated the request: %s',
  async (outcome, planId) => {
    const { send, loadPlan, pay } = setUp()
    send.mockRejectedValueOnce(refusal('PromoCodeAlreadyActivated'))
    // A single check decides: plan 3 shows that an earlier copy of the request was paid, while
    // with plan 1 the refusal stands.
    loadPlan.mockResolvedValue(subscribedTo(planId))
    await expect(pay()).resolves.toMatchObject({ outcome })
  },
)

const followUps = { endsLiveView: 2, laterCode: 'LATER10' }
/**
 * The tables below call this while the file is loading, so it has to stay above them. The test
 * above may use it because its body runs later.
 */
const refusal = (code: string) => new AppFailure('refused', 'no', { status: 400, code })
/**
 * Removing and restoring live view use the same path and differ in the method, so both matchers
 * need it.
 */
const removeLiveView = expect.objectContaining({
  method: 'DELETE',
  path: expect.stringContaining('feature-subscriptions/2'),
})
const restoreLiveView = expect.objectContaining({
  method: 'POST',
  path: expect.stringContaining('feature-subscriptions/2'),
})
const redeemCode = expect.objectContaining({ path: expect.stringContaining('promo-codes'), body: ['LATER10'] })

// Lists the requests in the order they must be sent, with `expect.anything()` for the payment.
// Live view is restored unless the purchase was paid, and the code is redeemed only if it was.
it.each([
  ['refused', refusal('PaymentError'), [removeLiveView, expect.anything(), restoreLiveView]],
  ['notPaid', lost, [removeLiveView, expect.anything(), restoreLiveView]],
  ['paid', undefined, [removeLiveView, expect.anything(), redeemCode]],
])('restores live view or redeems the promo code after a purchase that ends as %s', async (outcome, failure, sent) => {
  const { send, purchases } = setUp()
  // Fails the payment alone. The default plan has no live view, so the processor sees that it has
  // to be restored.
  send.mockImplementation(async ({ path }) => {
    if (failure && path === '/plan') throw failure
  })
  const ended = purchases.pay(order, 'Basic for Creek', defineApiCall('PUT', '/plan'), followUps)
  await vi.advanceTimersByTimeAsync(130_000)
  await expect(ended).resolves.toMatchObject({ outcome, failedFollowUp: undefined })
  expect(send.mock.calls.map(([each]) => each)).toEqual(sent)
})

it('restores live view after a restart, and reports if that or the promo code fails', async () => {
  const { send, purchases, durableStore } = setUp()
  // Even the removal of live view gets no answer, so the app is closed before the payment is sent.
  // The stored purchase still says which feature to restore.
  send.mockImplementation(() => new Promise(() => {}))
  void purchases.pay(order, 'Basic for Creek', defineApiCall('PUT', '/plan'), followUps)
  await vi.advanceTimersByTimeAsync(100)
  purchases.dispose()

  const next = setUp(durableStore)
  const [open] = await next.purchases.load()
  next.send.mockRejectedValue(refusal('PromoCodeExpired'))
  const settled = open && next.purchases.waitForOutcome(open)
  await vi.advanceTimersByTimeAsync(130_000)
  await expect(settled).resolves.toMatchObject({ outcome: 'notPaid', failedFollowUp: { kind: 'liveView' } })
  // After the restart, neither the removal nor the payment is repeated, and the unused promo code
  // isn't sent.
  expect(next.send.mock.calls).toEqual([[restoreLiveView]])

  const later = { order, name: '', at: Date.now(), laterCode: 'LATER10' }
  const withCode = setUp(storeWith(later))
  withCode.send.mockRejectedValue(refusal('PromoCodeExpired'))
  withCode.loadPlan.mockResolvedValue(subscribedTo(3))
  const paid = withCode.purchases.waitForOutcome(later)
  // A failed promo code doesn't change the outcome: the plan is paid, and the failure is reported
  // beside it.
  await expect(paid).resolves.toMatchObject({ outcome: 'paid', failedFollowUp: { kind: 'code' } })
})

// Within one window, both callers share one promise. Another window has its own results, so it
// must notice from the stored purchases that the first has completed this one, and then skip the
// remaining steps.
it.each([
  ['the same window', (phone: ReturnType<typeof setUp>) => phone.purchases],
  ['another window', (phone: ReturnType<typeof setUp>) => setUp(phone.durableStore).purchases],
])('restores live view once, even if %s waits for the purchase, too', async (_, windowOf) => {
  const phone = setUp()
  const { send, purchases } = phone
  send.mockImplementation(async ({ path }) => {
    if (path !== '/plan') return
    // Keeps the payment open for 10 seconds, so the second caller starts to wait before the
    // refusal arrives.
    await waitMilliseconds(10_000)
    throw refusal('PaymentError')
  })
  const paying = purchases.pay(order, 'Basic for Creek', defineApiCall('PUT', '/plan'), followUps)
  await vi.advanceTimersByTimeAsync(100)
  const [open] = await purchases.load()
  const waiting = open && windowOf(phone).waitForOutcome(open)
  waiting?.catch(() => {})
  await vi.advanceTimersByTimeAsync(200_000)
  await expect(paying).resolves.toMatchObject({ outcome: 'refused' })
  // The same window learns of the refusal itself. Another window sees just the unchanged plan, so
  // it may report `notPaid`.
  expect(await waiting).toMatchObject({ outcome: expect.stringMatching(/refused|notPaid/) })
  expect(send.mock.calls.map(([each]) => each)).toEqual([removeLiveView, expect.anything(), restoreLiveView])
})

it('sends nothing if the purchase can’t be stored, and forgets it if it’s stored too late', async () => {
  const { send, pay, durableStore, purchases } = setUp()
  durableStore.isFull = true
  await expect(pay()).resolves.toEqual({ outcome: 'notStored' })
  durableStore.isFull = false
  durableStore.isLate = true
  await expect(pay()).resolves.toEqual({ outcome: 'notStored' })
  expect([send.mock.calls.length, purchases.pending.value]).toEqual([0, []])
  // A purchase left behind by the late write would turn this into `otherPayment`.
  await expect(pay()).resolves.toMatchObject({ outcome: 'paid' })
})

it('shows a pending purchase only to the user who has sent it', async () => {
  const open = { order, name: 'Unlimited + for Creek', at: Date.now() - 1000 }
  const { durableStore, purchases } = setUp(storeWith(open))
  // Concerns another device, so it doesn't conflict with the stored purchase. It's paid and
  // removed within the 100 milliseconds, and the older purchase must survive these changes to the
  // list.
  const more = { devices: ['other'], planId: 3 }
  void purchases.pay(more, 'Basic for Pond', defineApiCall('PUT', '/plan')).catch(() => {})
  await vi.advanceTimersByTimeAsync(100)
  purchases.dispose()
  const nameOf = async (user: string) => (await setUp(durableStore, user).purchases.load()).map(({ name }) => name)
  expect([await nameOf('2'), await nameOf('1')]).toEqual([[], ['Unlimited + for Creek']])
})

it('doesn’t pay for a device that another window is paying for', async () => {
  const first = setUp()
  const second = setUp(first.durableStore)
  // The payment stays unanswered, so the first window keeps its purchase pending.
  first.send.mockImplementation(() => new Promise(() => {}))
  void first.pay()
  await expect(second.pay()).resolves.toEqual({ outcome: 'otherPayment' })
  expect(second.send).not.toHaveBeenCalled()
})

it.each<[string, AppFailure, CameraPlanModel | AppFailure, string | undefined]>([
  ['the server refuses to end it', refusal('InvalidSubscriptionAction'), withLiveView, undefined],
  ['the connection breaks, and the plan still has it', lost, withLiveView, undefined],
  ['the connection breaks, and the plan doesn’t load', lost, lost, 'liveViewUnclear'],
])('reports live view as lost only if it may be, when %s', async (_, failure, plan, loss) => {
  const { send, loadPlan, purchases } = setUp()
  // Fails the removal of live view, which comes before the payment. The purchase therefore ends as
  // `refused` even if the connection broke, since no payment was sent.
  send.mockRejectedValueOnce(failure)
  if (plan instanceof AppFailure) loadPlan.mockRejectedValue(plan)
  else loadPlan.mockResolvedValue(plan)
  const ended = await purchases.pay(order, 'Basic for Creek', defineApiCall('PUT', '/plan'), followUps)
  expect(ended).toMatchObject({ outcome: 'refused', refusal: failure })
  expect(ended.failedFollowUp?.kind).toBe(loss)
  // Neither the payment nor a request to restore live view follows.
  expect(send.mock.calls).toEqual([[removeLiveView]])
})

// `former` is the amount before the purchase. For live view, 01:10:00 is 4200 seconds: less than
// 3600 + 5400, but more than the former 3600, so the purchase has arrived and part of it is used.
// Exactly 3600 seconds could also be the result of a reset, so it proves nothing.
it.each<[string, Partial<PurchaseOrder>, object, string]>([
  [
    'a smaller plan that starts later',
    { planId: 1, months: 1 },
    { cameraPlan: { basicSubscriptionId: 3, duration: 1, prolongationBasicSubscriptionId: 1 } },
    'paid',
  ],
  [
    'the same plan with another billing period',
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
  [
    'live view minutes, some of them used',
    { liveViewSeconds: 5400, former: 3600 },
    { liveViewDuration: '01:10:00' },
    'paid',
  ],
  [
    'live view minutes after the monthly reset',
    { liveViewSeconds: 5400, former: 3600 },
    { liveViewDuration: '01:00:00' },
    'untraceable',
  ],
  ['videos that were bought twice', { transmissions: 40, former: 10 }, { additionalTransmissions: 70 }, 'paidMore'],
  ['videos, one of them used', { transmissions: 40, former: 10 }, { additionalTransmissions: 39 }, 'paid'],
  [
    'fewer videos than before the purchase',
    { transmissions: 40, former: 10 },
    { additionalTransmissions: 9 },
    'untraceable',
  ],
])('derives the result of a purchase from the plan: %s', (_, ordered, plan, outcome) => {
  // For videos, 10 + 40 makes 50 the expected number. 70 is more than one purchase explains, 39
  // lies between 10 and 50 and counts as paid, and 9 is below the former number, so the result
  // can't be traced.
  expect(inferPurchaseOutcomeFromPlan({ devices: ['cam'], ...ordered }, CameraPlanModel.parse(plan))).toBe(outcome)
})
