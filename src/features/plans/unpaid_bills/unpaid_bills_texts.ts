import { defineTexts } from '../../../kernel/texts'

export const unpaidBillsTexts = defineTexts({
  invalidCardBannerTitle: 'Your last bill is unpaid',
  invalidCardBannerMessage: (amount: string | undefined) =>
    `${amount ? `${amount} couldn’t be charged` : 'Your card couldn’t be charged'}. Some devices may stop sending until it’s paid.`,
})
