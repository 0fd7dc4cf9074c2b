/*
 * Shows the label of a payment card in four states, each made by overriding single fields of one
 * sample card or by passing none.
 */
import type { CardModel } from '../../src/models/plans/payment_card_model'
import { PaymentCardLabel } from '../../src/widgets/payment/payment_card_label'
import { State } from '../state'

export const title = 'Payment cards'

/**
 * The expiry flag is set by hand and not computed from the year and month, so a sample can be
 * about to expire while its date stays the same.
 */
const card: CardModel = {
  cardId: '1',
  type: 'Visa',
  maskedNumber: 'XXXXXXXXXXXX4471',
  expYear: 2031,
  expMonth: 9,
  isNearlyExpired: false,
  isDefault: true,
}

export default function PaymentCards() {
  return (
    <>
      <State name="good">
        <PaymentCardLabel card={card} />
      </State>
      <State name="expires soon">
        <PaymentCardLabel card={{ ...card, type: 'MasterCard', isNearlyExpired: true }} />
      </State>
      <State name="expires soon, and can be replaced">
        <PaymentCardLabel card={{ ...card, isNearlyExpired: true }} onExpiry={() => {}} />
      </State>
      <State name="none">
        <PaymentCardLabel card={undefined} />
      </State>
    </>
  )
}
