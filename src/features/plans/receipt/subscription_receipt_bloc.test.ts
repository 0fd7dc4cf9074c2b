/*
 * Runs the bloc through loading a price, changing the order and confirming it, with the real
 * checkout operations on top of stubbed requests. The shared bloc is opened before each test for
 * one package, with its price loaded and the terms agreed to. Fake timers let a test hold a
 * request open, act in the meantime and then release it. Most checks come down to whether `pay`
 * was called, and with which order, so the mocks are shared and cleared between tests.
 */
import { BehaviorSubject, NEVER } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import type { CardModel } from '../../../models/plans/payment_card_model'
import type { PromoCodeModel } from '../../../models/plans/promo_code_model'
import { waitMilliseconds } from '../../../utils/wait_milliseconds'
import type { ReceiptArgumentsModel } from '../plans_routes'
import { type CheckoutServices, createCheckoutOperations } from './checkout'
import { SubscriptionReceiptBloc } from './subscription_receipt_bloc'

/**
 * Costs 6 per package, so a total reveals which count was priced: 6 for one package, 18 for three,
 * 24 for four.
 */
const getPrice = vi.fn(async (_device: string, _card: string, count: number) => ({
  immediatelyPaymentAmount: count * 6,
  details: [],
}))
const cardOf = (cardId: string) => ({ cardId, isNearlyExpired: false }) as CardModel
const getCards = vi.fn(async () => [cardOf('A')])
const pay = vi.fn(async () => ({ outcome: 'paid' }) as const)
/**
 * The device already has 10 additional transmissions. An order states the new sum, so one package
 * of 30 makes 40, and four make 130.
 */
const devicePlan = { fetchCurrent: async () => ({ additionalTransmissions: 10, cameraPlan: { status: 'active' } }) }
const camera = { id: '608_1', name: 'Creek' } as AppCameraModel
/**
 * Resumed, online and without reconnects: nothing in these conditions changes during a test, so
 * they give the receipt no cause to load again.
 */
const conditions = {
  lifeCycle: { state: new BehaviorSubject('resumed' as const) },
  connectivity: { online: new BehaviorSubject(true), reconnects: NEVER },
}
let bloc: SubscriptionReceiptBloc

/**
 * `plans` can be replaced to delay the device's plan or to change its status. No purchase is
 * pending and none conflicts, so neither can stop a payment.
 */
function open(args: ReceiptArgumentsModel, plans: object = devicePlan): SubscriptionReceiptBloc {
  const services = { plans, subscriptions: { getAdditionalVideoPackagePrice: getPrice } } as unknown as CheckoutServices
  const purchases = { pay, load: async () => [], findConflict: () => undefined, waitForOutcome: vi.fn() }
  const notices = { showErrorAfterPayment: vi.fn() }
  return new SubscriptionReceiptBloc(createCheckoutOperations(services, args), purchases, { getCards }, notices, args)
}

// The fake clock comes first, so that timers started by the bloc run on it. Mocks are cleared
// before the price is loaded, therefore `getPrice` has already been called once, for one package,
// when a test begins.
beforeEach(async () => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  bloc = open({ kind: 'package', camera, itemType: 'odVideo' })
  await bloc.receipt.load()
  bloc.agree(true)
})
afterEach(() => {
  bloc.dispose()
  vi.useRealTimers()
})

it('loads the price after a pause in tapping, and buys the number that is shown', async () => {
  for (const count of [2, 3, 4]) bloc.setPackageCount(count)
  // The price for four packages isn't there yet, so the tap on the button does nothing.
  expect(await bloc.confirm()).toBeUndefined()
  await vi.advanceTimersByTimeAsync(1000)
  // The 1 is from the setup. The counts 2 and 3 were replaced within the pause and never
  // requested.
  expect(getPrice.mock.calls.map(([, , count]) => count)).toEqual([1, 4])
  expect(bloc.receipt.value.data?.total).toBe(24)
  expect(await bloc.confirm()).toBe('paid')
  const [order, name, apiCall] = pay.mock.calls[0] as unknown as [object, string, { body: object }]
  // The order holds the new sum, 10 + 4 × 30 = 130, whereas the name and the request below hold
  // the 120 videos that are added.
  expect([order, name]).toEqual([{ devices: ['608_1'], transmissions: 130, former: 10 }, 'The package of 120 videos'])
  expect(apiCall.body).toEqual({ paymentCardId: 'A', additionalTransmissions: 120 })
})

it('ignores a late response to an outdated price request', async () => {
  getPrice.mockImplementationOnce(async () => {
    await waitMilliseconds(5000)
    return { immediatelyPaymentAmount: 12, details: [] }
  })
  bloc.setPackageCount(2)
  // Long enough for the request for two packages to go out. It answers with 12 after 5 seconds,
  // when three packages have long been chosen.
  await vi.advanceTimersByTimeAsync(1000)
  bloc.setPackageCount(3)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(bloc.receipt.value.data?.total).toBe(18)
})

it('keeps a promo code that the user enters while the receipt is loading again', async () => {
  const code = { code: 'SPRING' } as PromoCodeModel
  // Not awaited, so that the code is set while this load is still running.
  const reloaded = bloc.reload()
  await Promise.all([bloc.setCode(code), reloaded])
  expect([bloc.state.value.planCode, bloc.receipt.value.status]).toEqual([code, 'ready'])
})

it('charges nothing if the user goes back while the price is checked', async () => {
  getPrice.mockImplementationOnce(async () => {
    await waitMilliseconds(5000)
    return { immediatelyPaymentAmount: 6, details: [] }
  })
  const confirmed = bloc.confirm()
  // The price check inside `confirm` is still open at this point. Its answer matches the shown
  // price, so just the disposal can prevent the payment.
  bloc.dispose()
  await vi.advanceTimersByTimeAsync(5000)
  expect([await confirmed, await bloc.confirm()]).toEqual([undefined, undefined])
  expect(pay).not.toHaveBeenCalled()
})

it('buys the confirmed number, even if the counter is tapped during a slow request', async () => {
  getPrice.mockImplementationOnce(async () => {
    await waitMilliseconds(5000)
    return { immediatelyPaymentAmount: 6, details: [] }
  })
  const confirmed = bloc.confirm()
  bloc.setPackageCount(2)
  await vi.advanceTimersByTimeAsync(5000)
  expect(await confirmed).toBe('paid')
  // The order is for 10 + 30 = 40 transmissions, although the counter shows two packages by now.
  // The empty objects accept any API call and any last argument.
  expect(pay.mock.calls).toMatchObject([[{ transmissions: 40 }, 'The package of 30 videos', {}, {}]])
})

it('detects whether another card has changed the price', async () => {
  expect(await bloc.reloadCards()).toBe(true)
  getPrice.mockResolvedValueOnce({ immediatelyPaymentAmount: 7, details: [] })
  expect(await bloc.reloadCards()).toBe(false)
  getPrice.mockRejectedValueOnce(new Error('The connection is lost'))
  // A failed load gives undefined rather than false, so the caller can tell “unknown” from
  // “changed” and doesn't announce a new price.
  expect(await bloc.reloadCards()).toBeUndefined()
})

it('charges nothing to the previous card while the new one is loading', async () => {
  getCards.mockImplementationOnce(async () => {
    await waitMilliseconds(5000)
    return [cardOf('B')]
  })
  void bloc.reloadCards()
  // A new price doesn't allow the payment earlier.
  void bloc.setCode(undefined)
  // One second before the cards arrive. The reload started by the promo code must not unlock the
  // payment with card A.
  await vi.advanceTimersByTimeAsync(4000)
  expect([await bloc.confirm(), pay.mock.calls]).toEqual([undefined, []])
  await vi.advanceTimersByTimeAsync(1000)
  expect(await bloc.confirm()).toBe('paid')
  const [, , apiCall] = pay.mock.calls[0] as unknown as [object, string, object]
  expect(apiCall).toMatchObject({ body: { paymentCardId: 'B' } })
})

it.each([
  ['the price is checked', 1],
  ['the payment is prepared', 2],
])('charges nothing if the card is changed while %s', async (_, slowRequest) => {
  // A new mock for each row, loaded once before any answers are queued, so that the first load
  // can't use up the slow one.
  const fetchCurrent = vi.fn(devicePlan.fetchCurrent)
  const receipt = open({ kind: 'package', camera, itemType: 'odVideo' }, { fetchCurrent })
  await receipt.receipt.load()
  receipt.agree(true)
  // A quick answer is queued first for the second row. This moves the slow one from the price
  // check to the preparation of the payment.
  if (slowRequest === 2) fetchCurrent.mockImplementationOnce(devicePlan.fetchCurrent)
  fetchCurrent.mockImplementationOnce(() => waitMilliseconds(5000).then(devicePlan.fetchCurrent))
  const confirmed = receipt.confirm()
  // Lets `confirm` reach the slow request before the cards are reloaded. The reload then never
  // finishes, so the new card stays unknown.
  await vi.advanceTimersByTimeAsync(100)
  getCards.mockImplementationOnce(() => new Promise(() => {}))
  void receipt.reloadCards()
  await vi.advanceTimersByTimeAsync(5000)
  expect([await confirmed, pay.mock.calls]).toEqual([undefined, []])
})

it('never changes a shown price by itself, also not the one after “The price has changed”', async () => {
  const leave = bloc.receipt.watch(conditions)
  getPrice.mockResolvedValueOnce({ immediatelyPaymentAmount: 7, details: [] })
  expect(await bloc.confirm()).toBe('priceChanged')
  leave()
  // An hour without a watcher makes the price old. The mock would answer 6 by now, so a total of 7
  // proves that watching again didn't reload it.
  await vi.advanceTimersByTimeAsync(60 * 60_000)
  bloc.receipt.watch(conditions)
  expect(bloc.receipt.value).toMatchObject({ status: 'ready', data: { total: 7 } })
})

it('pays once, even after a double tap, and only the price that was shown', async () => {
  getPrice.mockResolvedValueOnce({ immediatelyPaymentAmount: 7, details: [] })
  expect(await bloc.confirm()).toBe('priceChanged')
  expect(pay).not.toHaveBeenCalled()
  // Queued again because the price is checked on every confirmation. The usual 6 would differ from
  // the 7 now shown and count as another change.
  getPrice.mockResolvedValueOnce({ immediatelyPaymentAmount: 7, details: [] })
  // The second tap comes while the first is still being processed and resolves to undefined,
  // without a payment of its own.
  expect(await Promise.all([bloc.confirm(), bloc.confirm()])).toEqual(['paid', undefined])
  expect(pay).toHaveBeenCalledOnce()
})

it('offers no live view if the plan was paused in the meantime, since the plan would be charged, too', async () => {
  const plan = CameraPlanModel.parse({
    basicPlan: {
      id: 1,
      name: 'A',
      displayName: 'A',
      features: [{ featureId: 3, name: 'LiveViewRenewal', price: 2.5 }],
    },
    cameraPlan: { basicSubscriptionId: 1, duration: 1, status: 'Reactivation' },
  })
  const args = { kind: 'liveView', camera, liveViewAction: 'renewWhenOutOfMinutes', openingSource: 'homePage' } as const
  const receipt = open(args, { fetchCurrent: async () => plan })
  // `load` resolves to a failed state instead of rejecting, so the page can read the code and
  // explain why live view isn't available.
  expect(await receipt.receipt.load()).toMatchObject({ status: 'failed', error: { code: 'NotSubscribed' } })
})
