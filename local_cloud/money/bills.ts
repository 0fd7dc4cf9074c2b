import type { UserCall } from '../family'
import { type Device, isOwnedBy } from '../world/device'
import { cents, type Market, monthPrice, offerOf, vatOf } from '../world/plan_catalog'
import { midnight, monthsLater, type Plan } from '../world/plans'
import { withVat } from './quotes'
import { type Charge, marketFor, paymentsOf, walletOf } from './wallets'

interface BillLine {
  readonly billingType: 'Bill' | 'Refund' | 'Promotion' | 'Credit'
  /** The amount of this line, without VAT. */
  readonly balance: number
  readonly paymentState?: 'Failed'
  readonly physicalDeviceIdentifier?: string | undefined
  readonly deviceName?: string | undefined
  readonly planName?: string | undefined
  readonly imei?: string | undefined
  readonly note?: string
}

const historyMonths = 14

/** The user's devices whose last bill wasn't paid. */
export const unpaidPlans = (call: UserCall): readonly Device[] =>
  call.cloud.world.devices.filter(device => isOwnedBy(device, call.user) && device.plan?.status === 'ActiveNotPaid')

/** Returns the unpaid amount for these devices, with VAT. */
export function owedOn(call: UserCall, devices: readonly Device[]): number {
  const market = marketFor(call, call.user)
  return cents(devices.reduce((sum, { plan }) => sum + (plan ? withVat(priceOf(plan, market), market) : 0), 0))
}

/**
 * Returns the user's billing history: the charges since the local cloud was started, and one bill for each earlier
 * month of the user's plans.
 */
export function billingHistoryOf(call: UserCall) {
  const { cards, arrears, repaid } = walletOf(call, call.user)
  const market = marketFor(call, call.user)
  const ownDevices = call.cloud.world.devices.filter(device => isOwnedBy(device, call.user))
  const unpaid = unpaidPlans(call)
  const toRecord = (at: number, lines: readonly BillLine[], cardId?: string) => {
    const balance = cents(lines.reduce((sum, line) => sum + line.balance, 0))
    const paymentCard = cards.find(card => card.cardId === cardId) ?? null
    return {
      billingDate: new Date(at).toISOString(),
      balance,
      paymentCardId: cardId ?? null,
      paymentCard,
      vatBalanceInfo: vatOf(balance, market) ?? null,
      billingDataDetails: lines.map(line => ({
        paymentState: 'Paid',
        ...line,
        vatPriceInfo: vatOf(line.balance, market) ?? null,
      })),
    }
  }
  const charges = paymentsOf(call)
    .charges.filter(({ email, isRepayment }) => email === call.user.email && !isRepayment)
    .map(charge => toRecord(charge.at, [lineOf(charge, ownDevices, market)], charge.cardId))
  const today = midnight(Date.now())
  const lastMonth = monthsLater(today, -1)
  const unpaidLines: BillLine[] = [
    ...monthlyLines(unpaid, lastMonth, market),
    ...(arrears + repaid > 0
      ? [{ billingType: 'Bill', balance: withoutVat(arrears + repaid, market), note: 'Your plans' } as const]
      : []),
  ].map(line => ({ ...line, ...(arrears + unpaid.length > 0 && { paymentState: 'Failed' }) }))
  const past = Array.from({ length: historyMonths }, (_, index) => index + 1).flatMap(ago => {
    const at = monthsLater(today, -ago)
    const paidDevices = ago === 1 ? ownDevices.filter(device => !unpaid.includes(device)) : ownDevices
    const lines = [...monthlyLines(paidDevices, at, market), ...(extraLines[ago] ?? [])]
    return lines.some(({ billingType }) => billingType === 'Bill') ? [toRecord(at, lines, cards[0]?.cardId)] : []
  })
  return {
    userId: call.user.id,
    currentBalance: 0,
    billAmount: cents(arrears + owedOn(call, unpaid)),
    billingData: [
      ...charges.toReversed(),
      ...(unpaidLines.length > 0 ? [toRecord(lastMonth, unpaidLines, cards[0]?.cardId)] : []),
      ...past,
    ],
  }
}

/** Removes the VAT: charges and unpaid amounts include it, lines of bills don't. */
const withoutVat = (amount: number, { vatRate }: Market): number => cents(amount / (1 + vatRate / 100))

function lineOf({ amount, what, device }: Charge, ownDevices: readonly Device[], market: Market): BillLine {
  const chargedDevice = ownDevices.find(({ key }) => key === device)
  return {
    billingType: 'Bill',
    balance: withoutVat(amount, market),
    physicalDeviceIdentifier: device,
    deviceName: chargedDevice?.name,
    imei: chargedDevice?.imei,
    note: what,
  }
}

const priceOf = ({ basicId, duration, place }: Plan, market: Market): number =>
  monthPrice(offerOf(basicId), duration, place, { ...market, markUp: 0 }) * duration

function monthlyLines(devices: readonly Device[], at: number, market: Market): BillLine[] {
  return devices.flatMap(({ key, name, imei, plan }) => {
    if (plan?.duration !== 1 || plan.since > at) return []
    return {
      billingType: 'Bill',
      balance: priceOf(plan, market),
      physicalDeviceIdentifier: key,
      deviceName: name,
      planName: offerOf(plan.basicId).displayName,
      imei,
    }
  })
}

/** Additional lines for some past bills. The key is how many months ago the bill was issued. */
const extraLines: Readonly<Record<number, readonly BillLine[]>> = {
  2: [{ billingType: 'Promotion', balance: -4, note: 'Welcome back' }],
  4: [{ billingType: 'Credit', balance: -2.5, note: 'From your last bill' }],
  6: [{ billingType: 'Refund', balance: -3, note: 'Photos that didn’t arrive' }],
}
