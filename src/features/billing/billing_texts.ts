import { defineTexts } from '../../kernel/texts'

export const billingTexts = defineTexts({
  billingInfoTitle: 'Payment card',
  billingInfoUnableToLoadCreditCardTitle: 'Your card didn’t load',
  billingInfoNoCreditCardTitle: 'No payment card yet',
  billingInfoNoCreditCardHint: 'It pays for your plans.',
  actionAddCard: 'Add card',
  billingInfoReplaceCreditCard: 'Replace card',
  billingInfoAddCardSuccessMessage: 'Your card was added.',
  billingInfoEditCardSuccessMessage: 'Your card was replaced.',

  billingHistoryTitle: 'Billing history',
  billingHistoryInfoTitle: 'What the symbols mean',
  billingHistoryLoadError: 'Your bills didn’t load',
  billingHistoryEmpty: 'No bills yet',
  billingHistoryEmptyHint: 'What you pay for shows up here.',
  billingHistoryCurrentBalance: (amount: string) => `You owe ${amount}`,
  nothingOwed: 'Nothing to pay',
  credit: (amount: string) => `You have ${amount} in credit`,
  billingHistoryPaymentStatus: { paid: 'Paid', processing: 'Processing', failed: 'Not paid', unknown: '' },
  billingHistoryBillingType: { bill: 'Bill', refund: 'Refund', promotion: 'Promotion', credit: 'Credit', unknown: '' },
  withoutDate: 'No date',
  vat: (amount: string) => `incl. ${amount} VAT`,
})
