import { type Call, ownState } from '../family'
import { marketOf } from '../world/catalogue'
import type { User } from '../world/user'

export interface Card {
  readonly cardId: string
  readonly type: string
  readonly maskedNumber: string
  readonly expYear: number
  readonly expMonth: number
  readonly isNearlyExpired: boolean
  isDefault: boolean
  /** The bank says no to every charge. */
  readonly isRefusing?: boolean
}

export interface Charge {
  readonly at: number
  readonly email: string
  readonly cardId: string
  /** With VAT. */
  readonly amount: number
  readonly what: string
  readonly device?: string
  /** Of a former bill, which tells of it. */
  readonly isRepayment?: boolean
}

/** A user's cards, and what they owe. */
interface Wallet {
  cards: Card[]
  /** Locks the app until it is paid. */
  arrears: number
  /** What was owed before. */
  repaid: number
}

/** What the cloud does with money, and how it is told to behave. */
interface Till {
  readonly wallets: Map<string, Wallet>
  readonly charges: Charge[]
  markUp: number
  /** How long the bank takes for a charge. */
  bankMs: number
  /** Devices that bring free live minutes along, by their names. */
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

export const tillOf = ownState((): Till => {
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
    bankMs: 0,
    gifts: new Set(),
  }
})

export function walletOf(call: Pick<Call, 'cloud'>, { email }: User): Wallet {
  const { wallets } = tillOf(call)
  const wallet = wallets.get(email) ?? { cards: [], arrears: 0, repaid: 0 }
  wallets.set(email, wallet)
  return wallet
}

export const marketFor = (call: Pick<Call, 'cloud'>, { region }: User) => marketOf(region, tillOf(call).markUp)

let lastCard = 0

/**
 * The last four digits decide what a card is like: 0003 is refused with each charge, 0004 is about to expire. All others
 * are good until the date that was typed. It becomes the default one, in the place of `replaces` when there is one.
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
