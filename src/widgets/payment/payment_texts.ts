import { paymentProtectionTexts } from '../../domain/plans/payment_protection_texts'
import { defineTexts } from '../../kernel/texts'

export const paymentTexts = defineTexts({
  noCard: 'No payment card yet',
  validUntil: (date: string) => `Valid until ${date}`,
  validUntilReplaceIt: (date: string) => `Valid until ${date}. Replace it.`,
  aboutExpiry: 'Why you should replace this card',
  expiry: {
    title: 'Replace your card?',
    message: 'Once it has expired, it can’t be charged, and your devices may stop sending.',
    action: 'Replace card',
  },
  waysToPayFailed: 'The ways to pay didn’t load',
  payBill: 'Pay now',
  payAmount: (amount: string) => `Pay ${amount}`,
  useOtherCard: 'Pay with another card',
  addCardToPay: (amount: string | undefined) => `Add card to pay${amount ? ` ${amount}` : ''}`,
  /** Asked before a card is charged that the user has just added or replaced. */
  payWith: {
    title: (amount: string | undefined, card: string) => `Pay ${amount ?? 'your last bill'} with ${card}?`,
    message: 'Your last bill is unpaid. Some devices may stop sending until it’s paid.',
    action: 'Pay',
  },
  payingBillTitle: 'Paying your bill…',
  payingBillAbout: 'Your bank may take a minute or two. Don’t pay again.',
  payingBill: 'Paying your bill. Your bank may take a minute or two.',
  repayment: {
    paid: 'Your bill is paid.',
    refused: 'Your bill wasn’t paid. Try another card.',
    notPaid: 'Your bill wasn’t paid, and nothing was charged. Try again in a moment.',
    notStored: paymentProtectionTexts.notStored,
  },
  amountChanged: (amount: string | undefined) =>
    `${amount ? `You owe ${amount} now` : 'The amount has changed'}, so nothing was charged. Check it before you pay.`,
})
