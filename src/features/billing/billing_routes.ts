import { defineRoute } from '../../kernel/route'

/** The user's payment card. */
export const savedPaymentCardRoute = defineRoute('/billing_info', () => import('./billing_info_page'))

export const billingHistoryRoute = defineRoute('/billing_history', () => import('./billing_history_page'))
