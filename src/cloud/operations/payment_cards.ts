import { responseListOf } from '../../models/json'
import { CardModel } from '../../models/plans/card_model'
import { BillingHistoryModel, PaymentStatusModel } from '../../models/plans/payment_models'
import { chargeOptions, operation } from '../operation'

const user = '/api/v1/user-management'

/** Loads the user's payment cards, the default card first. */
export const getCards = () =>
  operation('GET', `${user}/user/cards`, { responseSchema: responseListOf(CardModel, 'payment card') })

export const checkPaymentStatus = () =>
  operation('GET', `${user}/user/check-payment-status`, { responseSchema: PaymentStatusModel })

/** Pays all outstanding amounts with this card. */
export const repayArrears = (paymentCardId: string) =>
  operation('POST', '/api/v4/subscription-management/repay-arrears', { ...chargeOptions, query: { paymentCardId } })

export const getBillingHistory = () =>
  operation('GET', `${user}/report/billing-history`, { responseSchema: BillingHistoryModel })
