import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppFailure } from '../../kernel/failure'
import type { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { Debts } from './debts'
import type { KnownPlan } from './device_plans'

const unclear = new AppFailure('unclear', 'the answer got lost')
const cut = new AppFailure('unreachable', 'no line')
const owed = { isCorrect: false, amountOfArrears: 8, details: [] }
const settled = { isCorrect: true, amountOfArrears: 0, details: [] }

function setUp(unpaidDevices: readonly string[] = []) {
  const planWith = (status: string) => ({ cameraPlan: { status } }) as unknown as CameraPlanModel
  const known = unpaidDevices.map(id => [id, { status: 'ready', data: { plan: planWith('activeNotPaid') } }] as const)
  const checkPaymentStatus = vi.fn(async () => owed)
  const payDebts = vi.fn(async () => {})
  const present = vi.fn(async () => planWith('active'))
  const debts = new Debts(
    { checkPaymentStatus, payDebts, getCards: async () => [] },
    { known: new BehaviorSubject(new Map<string, KnownPlan>(known as never)), present },
    { refresh: async () => {} },
  )
  return { debts, checkPaymentStatus, payDebts, present, planWith }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  ['paid', settled, 'resolves'],
  ['still owed', owed, 'rejects'],
])('after a lost answer it asks until the cloud tells that the bill is %s', async (_, answer, end) => {
  const { debts, checkPaymentStatus, payDebts } = setUp()
  payDebts.mockRejectedValueOnce(unclear)
  checkPaymentStatus.mockResolvedValueOnce(owed).mockRejectedValueOnce(cut).mockRejectedValueOnce(cut)
  checkPaymentStatus.mockResolvedValue(answer)
  const ended = debts.pay().then(
    () => 'resolves',
    () => 'rejects',
  )
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await ended).toBe(end)
  expect(payDebts).toHaveBeenCalledOnce()
})

it('pays for a device of which only its own plan tells that it is unpaid, and nothing that is settled by now', async () => {
  const { debts, checkPaymentStatus, payDebts } = setUp()
  checkPaymentStatus.mockResolvedValue(settled)
  await debts.pay()
  expect(payDebts).not.toHaveBeenCalled()
  const ofDevice = setUp(['cam'])
  ofDevice.checkPaymentStatus.mockResolvedValue(settled)
  ofDevice.payDebts.mockRejectedValueOnce(unclear)
  ofDevice.present.mockResolvedValueOnce(ofDevice.planWith('activeNotPaid'))
  await expect(ofDevice.debts.pay()).rejects.toMatchObject({ kind: 'refused' })
})
