import type { UserCall } from '../family'
import { cents, type Market, monthPrice, offerOf, vatOf } from '../world/catalogue'
import { type Device, isOwnedBy } from '../world/device'
import { midnight, monthsLater } from '../world/plans'
import { type Charge, marketFor, tillOf, walletOf } from './wallets'

interface Line {
  readonly billingType: 'Bill' | 'Refund' | 'Promotion' | 'Credit'
  /** Without VAT. */
  readonly balance: number
  readonly paymentState: 'Paid' | 'Processing' | 'Failed'
  readonly physicalDeviceIdentifier?: string | undefined
  readonly deviceName?: string | undefined
  readonly planName?: string | undefined
  readonly imei?: string | undefined
  readonly note?: string
}

const months = 14

/** What was paid since the cloud has started, and before that a bill for each month that the user's plans have lasted. */
export function billingHistoryOf(call: UserCall) {
  const { cards, arrears } = walletOf(call, call.user)
  const market = marketFor(call, call.user)
  const own = call.cloud.world.devices.filter(device => isOwnedBy(device, call.user))
  const toRecord = (at: number, lines: readonly Line[], cardId?: string) => {
    const balance = cents(lines.reduce((sum, line) => sum + line.balance, 0))
    const paymentCard = cards.find(card => card.cardId === cardId) ?? null
    return {
      billingDate: new Date(at).toISOString(),
      balance,
      paymentCardId: cardId ?? null,
      paymentCard,
      vatBalanceInfo: vatOf(balance, market) ?? null,
      billingDataDetails: lines.map(line => ({ ...line, vatPriceInfo: vatOf(line.balance, market) ?? null })),
    }
  }
  const charged = tillOf(call)
    .charges.filter(({ email }) => email === call.user.email)
    .map(charge => toRecord(charge.at, [lineOf(charge, own, market)], charge.cardId))
  const today = midnight(Date.now())
  const past = Array.from({ length: months }, (_, index) => index + 1).flatMap(ago => {
    const at = monthsLater(today, -ago)
    const lines = [...monthlyLines(own, at, market, ago), ...(extras[ago] ?? [])]
    return lines.some(({ billingType }) => billingType === 'Bill') ? [toRecord(at, lines, cards[0]?.cardId)] : []
  })
  return {
    userId: call.user.id,
    currentBalance: 0,
    billAmount: arrears,
    billingData: [...charged.toReversed(), ...past],
  }
}

/** Charges are told with VAT. */
function lineOf({ amount, what, device }: Charge, own: readonly Device[], { vatRate }: Market): Line {
  const known = own.find(({ key }) => key === device)
  return {
    billingType: 'Bill',
    balance: cents(amount / (1 + vatRate / 100)),
    paymentState: 'Paid',
    physicalDeviceIdentifier: device,
    deviceName: known?.name,
    imei: known?.imei,
    note: what,
  }
}

function monthlyLines(own: readonly Device[], at: number, market: Market, ago: number): Line[] {
  return own.flatMap(({ key, name, imei, plan }) => {
    if (plan?.duration !== 1 || plan.since > at) return []
    const offer = offerOf(plan.basicId)
    return {
      billingType: 'Bill',
      balance: monthPrice(offer, 1, plan.place, { ...market, markUp: 0 }),
      paymentState: ago === 5 ? 'Failed' : 'Paid',
      physicalDeviceIdentifier: key,
      deviceName: name,
      planName: offer.displayName,
      imei,
    }
  })
}

/** By how many months ago they came. */
const extras: Readonly<Record<number, readonly Line[]>> = {
  2: [{ billingType: 'Promotion', balance: -4, paymentState: 'Paid', note: 'Welcome back' }],
  4: [{ billingType: 'Credit', balance: -2.5, paymentState: 'Paid', note: 'From your last bill' }],
  6: [{ billingType: 'Refund', balance: -3, paymentState: 'Paid', note: 'Photos that didn’t arrive' }],
}
