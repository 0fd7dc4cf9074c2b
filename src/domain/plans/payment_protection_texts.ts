import { defineTexts } from '../../kernel/texts'

/** Why a payment wasn't sent. */
export const paymentProtectionTexts = defineTexts({
  otherPayment: 'Another payment is still on its way. Try again once you hear how it went.',
  notStored:
    'Nothing was ordered or charged, because your phone’s storage is full or blocked. Free up some space, then try again.',
})
