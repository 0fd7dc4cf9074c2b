import { defineTexts } from '../../kernel/texts'

export const paymentTexts = defineTexts({
  noCard: 'No payment card yet',
  expires: (date: string) => `Good until ${date}`,
  expiresSoon: (date: string) => `Expires ${date}. Replace it soon.`,
  withVat: (price: string, vat: string) => `${price} (incl. ${vat} VAT)`,
})
