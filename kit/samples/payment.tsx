import type { CardModel } from '../../src/models/plans/payment_card_model'
import { PaymentCard } from '../../src/widgets/payment/payment_card'
import { State } from '../state'

export const title = 'Payment cards'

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
        <PaymentCard card={card} />
      </State>
      <State name="expires soon">
        <PaymentCard card={{ ...card, type: 'MasterCard', isNearlyExpired: true }} />
      </State>
      <State name="expires soon, and can be replaced">
        <PaymentCard card={{ ...card, isNearlyExpired: true }} onExpiry={() => {}} />
      </State>
      <State name="none">
        <PaymentCard card={undefined} />
      </State>
    </>
  )
}
