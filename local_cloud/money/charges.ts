import { filter, firstValueFrom } from 'rxjs'
import { Refusal, type UserCall } from '../family'
import { type Charge, paymentsOf, walletOf } from './wallets'

/** Charges a card as soon as the simulated bank answers. Only call this in endpoints that use `oneAfterAnother`. */
export async function charge(
  call: UserCall,
  cardId: string,
  amount: number,
  what: string,
  details: Pick<Charge, 'device' | 'isRepayment' | 'order'> = {},
): Promise<void> {
  const payments = paymentsOf(call)
  if (amount > 0) await firstValueFrom(payments.isBankPaused.pipe(filter(isPaused => !isPaused)))
  const card = walletOf(call, call.user).cards.find(each => each.cardId === cardId)
  if (!card || card.isRefusing) throw new Refusal(400, 'PaymentError')
  if (card.isNearlyExpired) throw new Refusal(400, 'PaymentCardNearlyExpired')
  if (amount <= 0) return
  const { email } = call.user
  payments.charges.push({ at: Date.now(), email, cardId, amount, what, ...details })
}
