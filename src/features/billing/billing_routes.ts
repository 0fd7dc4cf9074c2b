import { route } from '../../kernel/route'

/** The user's payment card. */
export const billingInfoRoute = route('/billing_info', () => import('./billing_info_page'))

export const billingHistoryRoute = route('/billing_history', () => import('./billing_history_page'))
