/*
 * Reads the user's cards, payment status and bills, and pays arrears. The reads only add a
 * response schema, while the repayment uses the options shared by requests that charge a card.
 */
import { createListResponseSchema } from '../../models/json_schemas'
import { BillingHistoryModel } from '../../models/plans/bills_and_bill_lines'
import { CardModel } from '../../models/plans/payment_card_model'
import { PaymentStatusModel } from '../../models/plans/payment_models'
import { cardChargeApiCallOptions, defineApiCall } from '../api_call'

const user = '/api/v1/user-management'

/** Loads the user's payment cards, the default card first. */
export const getCards = () =>
  defineApiCall('GET', `${user}/user/cards`, { responseSchema: createListResponseSchema(CardModel, 'payment card') })

export const checkPaymentStatus = () =>
  defineApiCall('GET', `${user}/user/check-payment-status`, { responseSchema: PaymentStatusModel })

/**
 * Don't add `ifOutcomeUnknown: 'repeat'` after the spread: it would override the shared options,
 * and a second request could charge the card again.
 */
export const repayArrears = (paymentCardId: string) =>
  defineApiCall('POST', '/api/v4/subscription-management/repay-arrears', {
    ...cardChargeApiCallOptions,
    query: { paymentCardId },
  })

export const getBillingHistory = () =>
  defineApiCall('GET', `${user}/report/billing-history`, { responseSchema: BillingHistoryModel })
