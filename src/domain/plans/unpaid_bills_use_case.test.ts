import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppFailure } from '../../kernel/failure'
import { ServerData } from '../../kernel/server_data'
import type { CameraPlanModel } from '../../models/camera/camera_plan_model'
import type { CardModel } from '../../models/plans/payment_card_model'
import { InMemoryDurableStore } from '../../storage/in_memory_durable_store'
import { waitMilliseconds } from '../../utils/wait_milliseconds'
import { PendingPaymentStore } from './pending_payment_store'
import { UnpaidBillsUseCase } from './unpaid_bills_use_case'

const connectionLost = new AppFailure('unreachable', 'no connection')
const refusal = new AppFailure('refused', 'no', { status: 400, code: 'PaymentError' })
const card = { cardId: 'visa' } as CardModel

/**
 * Simulates a server whose bank takes `bankS` seconds for each payment. The server doesn't notice duplicates: it
 * charges the card for every request that arrives.
 */
function setUp({ bankS = 0, unpaidDevices = [] as readonly string[], owes = true } = {}) {
  const planWith = (status: string) => ({ cameraPlan: { status } }) as unknown as CameraPlanModel
  const unpaidPlans = unpaidDevices.map(id => [id, { plan: planWith('activeNotPaid'), upcoming: undefined }] as const)
  const bill = { isOwed: owes || unpaidDevices.length > 0, amount: 8 }
  const checkPaymentStatus = vi.fn(async () => ({
    isCorrect: !(owes && bill.isOwed),
    amountOfArrears: owes && bill.isOwed ? bill.amount : 0,
    details: [],
  }))
  const charge = async () => {
    if (bankS > 0) await waitMilliseconds(bankS * 1000)
    bill.isOwed = false
  }
  const repayArrears = vi.fn(charge)
  const durableStore = new InMemoryDurableStore()
  const start = () =>
    new UnpaidBillsUseCase(
      { checkPaymentStatus, repayArrears, getCards: async () => [card] },
      {
        byDevice: new BehaviorSubject(new Map(unpaidPlans)),
        fetchCurrent: async () => planWith(unpaidDevices.length > 0 && bill.isOwed ? 'activeNotPaid' : 'active'),
      },
      { request: new ServerData(async () => {}) },
      new PendingPaymentStore(durableStore, Promise.resolve('1')),
    )
  return { bill, durableStore, unpaidBills: start(), start, checkPaymentStatus, repayArrears, charge }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  ['the user taps again', ({ unpaidBills }: ReturnType<typeof setUp>) => unpaidBills.pay(8, card)],
  ['the app is closed, and the user taps again', ({ start }: ReturnType<typeof setUp>) => start().pay(8, card)],
])('charges once although the bank takes 70 s and %s', async (_, payAgain) => {
  const phone = setUp({ bankS: 70 })
  phone.repayArrears.mockImplementationOnce(async () => {
    void phone.charge()
    await waitMilliseconds(30_000)
    throw connectionLost
  })
  const first = phone.unpaidBills.pay(8, card)
  await vi.advanceTimersByTimeAsync(10_000)
  const second = payAgain(phone)
  await vi.advanceTimersByTimeAsync(80_000)
  await expect(Promise.all([first, second])).resolves.toEqual(['paid', 'paid'])
  expect(phone.repayArrears).toHaveBeenCalledOnce()
})

it('charges once if two windows pay at the same moment', async () => {
  const { start, repayArrears } = setUp({ bankS: 30 })
  const payments = Promise.all([start().pay(8, card), start().pay(8, card)])
  await vi.advanceTimersByTimeAsync(60_000)
  await expect(payments).resolves.toEqual(['paid', 'paid'])
  expect(repayArrears).toHaveBeenCalledOnce()
})

it('distinguishes a refused card from a payment that was never sent or got lost', async () => {
  const { unpaidBills, repayArrears, checkPaymentStatus } = setUp()
  repayArrears.mockRejectedValueOnce(refusal)
  await expect(unpaidBills.pay(8, card)).resolves.toBe('refused')
  checkPaymentStatus.mockRejectedValueOnce(connectionLost)
  await expect(unpaidBills.pay(8, card)).resolves.toBe('notPaid')
  expect(repayArrears).toHaveBeenCalledOnce()
  repayArrears.mockRejectedValueOnce(connectionLost)
  const lost = unpaidBills.pay(8, card)
  await vi.advanceTimersByTimeAsync(130_000)
  await expect(lost).resolves.toBe('notPaid')
  await expect(unpaidBills.pay(8, card)).resolves.toBe('paid')
})

it('pays a debt that only shows in a device’s plan, but nothing that is already settled', async () => {
  const settled = setUp({ owes: false })
  await expect(settled.unpaidBills.pay(undefined, card)).resolves.toBe('paid')
  expect(settled.repayArrears).not.toHaveBeenCalled()
  const ofDevice = setUp({ owes: false, unpaidDevices: ['cam'] })
  await expect(ofDevice.unpaidBills.pay(undefined, card)).resolves.toBe('paid')
  expect(ofDevice.repayArrears).toHaveBeenCalledOnce()
})

it('reports the result of a payment that was pending when the app was closed', async () => {
  const { unpaidBills, start, repayArrears } = setUp({ bankS: 30 })
  void unpaidBills.pay(8, card).catch(() => {})
  await vi.advanceTimersByTimeAsync(1000)
  unpaidBills.dispose()
  const next = start()
  const result = next.finishPendingPayment()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(next.isPaying.value).toBe(true)
  await vi.advanceTimersByTimeAsync(30_000)
  expect([await result, next.isPaying.value, await start().finishPendingPayment()]).toEqual(['paid', false, undefined])
  expect(repayArrears).toHaveBeenCalledOnce()
})

it('charges the chosen card, but nothing if another bill has become due since the amount was shown', async () => {
  const { bill, unpaidBills, repayArrears } = setUp()
  bill.amount = 20
  await expect(Promise.all([unpaidBills.pay(8, card), unpaidBills.pay(8, card)])).resolves.toEqual([
    { newAmount: 20 },
    { newAmount: 20 },
  ])
  expect(repayArrears).not.toHaveBeenCalled()
  expect(unpaidBills.debt.value.data?.amount).toBe(20)
  const otherCard = { cardId: 'mastercard' } as CardModel
  await expect(unpaidBills.pay(20, otherCard)).resolves.toBe('paid')
  expect(repayArrears).toHaveBeenCalledExactlyOnceWith(otherCard)
})

it('sends nothing if the payment can’t be stored, and forgets it if it’s stored too late', async () => {
  const { unpaidBills, durableStore, repayArrears } = setUp()
  durableStore.isFull = true
  await expect(unpaidBills.pay(8, card)).resolves.toBe('notStored')
  durableStore.isFull = false
  durableStore.isLate = true
  await expect(unpaidBills.pay(8, card)).resolves.toBe('notStored')
  expect(repayArrears).not.toHaveBeenCalled()
  await expect(unpaidBills.pay(8, card)).resolves.toBe('paid')
  expect(repayArrears).toHaveBeenCalledOnce()
})
