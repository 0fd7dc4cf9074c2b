import { BehaviorSubject } from 'rxjs'
import { type Call, ownState } from '../family'
import { marketOf } from '../world/plan_catalog'
import type { User } from '../world/user'

export interface Card {
  readonly cardId: string
  readonly type: string
  readonly maskedNumber: string
  readonly expYear: number
  readonly expMonth: number
  readonly isNearlyExpired: boolean
  isDefault: boolean
  /** Whether the bank refuses every charge. */
  readonly isRefusing?: boolean
}

export interface Charge {
  readonly at: number
  readonly email: string
  readonly cardId: string
  /** The charged amount, with VAT. */
  readonly amount: number
  readonly what: string
  readonly device?: string
  /** Path of the request that has ordered a single video. */
  readonly order?: string
  /**
   * Whether this charge pays an earlier bill. The billing history already contains that bill, so it leaves out the
   * charge.
   */
  readonly isRepayment?: boolean
}

/** The payment cards and unpaid amounts of a user. */
interface Wallet {
  cards: Card[]
  /** An unpaid amount that locks the app. */
  arrears: number
  /** Sum of all previous `arrears` that the user has paid. They stay in the billing history. */
  repaid: number
}

/** All payment data, and settings for tests. */
interface PaymentData {
  readonly wallets: Map<string, Wallet>
  readonly charges: Charge[]
  markUp: number
  /** While this is true, the bank doesn't answer, so all charges wait. */
  readonly isBankPaused: BehaviorSubject<boolean>
  /** Names of devices that come with a promo code for free live view. */
  readonly gifts: Set<string>
}

const card = (cardId: string, type: string, lastFour: string, more: Partial<Card> = {}): Card => ({
  cardId,
  type,
  maskedNumber: `XXXXXXXXXXXX${lastFour}`,
  expYear: new Date().getUTCFullYear() + 2,
  expMonth: 9,
  isNearlyExpired: false,
  isDefault: false,
  ...more,
})

export const paymentsOf = ownState((): PaymentData => {
  const wallet = (...cards: Card[]): Wallet => ({ cards, arrears: 0, repaid: 0 })
  return {
    wallets: new Map([
      [
        'walt@example.com',
        wallet(card('ranch-1', 'Visa', '4471', { isDefault: true }), card('ranch-2', 'MasterCard', '0916')),
      ],
      ['jonas@example.com', wallet(card('europe-1', 'MasterCard', '7320', { isDefault: true }))],
    ]),
    charges: [],
    markUp: 0,
    isBankPaused: new BehaviorSubject(false),
    gifts: new Set(),
  }
})

export function walletOf(call: Pick<Call, 'cloud'>, { email }: User): Wallet {
  const { wallets } = paymentsOf(call)
  const wallet = wallets.get(email) ?? { cards: [], arrears: 0, repaid: 0 }
  wallets.set(email, wallet)
  return wallet
}

export const marketFor = (call: Pick<Call, 'cloud'>, { region }: User) => marketOf(region, paymentsOf(call).markUp)

let lastCard = 0

/**
 * Adds a card and makes it the default one. Removes the card with the id `replaces`, if there is one. The last four
 * digits simulate problems: the bank refuses every charge of 0003, and 0004 is about to expire.
 */
export function addCard(wallet: Wallet, number: string, expires: string, replaces: string): Card {
  const lastFour = number.slice(-4)
  const [, month, year] = /^(\d{1,2})\D*(\d{2,4})$/.exec(expires.trim()) ?? []
  const added = card(`card-${++lastCard}`, number.startsWith('5') ? 'MasterCard' : 'Visa', lastFour, {
    isDefault: true,
    ...(month && year && { expMonth: Number(month), expYear: 2000 + (Number(year) % 100) }),
    isNearlyExpired: lastFour === '0004',
    isRefusing: lastFour === '0003',
  })
  const others = wallet.cards.filter(({ cardId }) => cardId !== replaces)
  wallet.cards = [added, ...others.map(other => ({ ...other, isDefault: false }))]
  return added
}
