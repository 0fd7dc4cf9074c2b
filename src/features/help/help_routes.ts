import { route } from '../../kernel/route'

/** How to reach people who can help. */
export const supportRoute = route('/support', () => import('./support_page'))

/** Questions that many have. */
export const faqRoute = route('/faq', () => import('./faq_page'))

export const bugReportRoute = route('/bug_report', () => import('./bug_report_page'))
