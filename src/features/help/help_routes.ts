import { route } from '../../kernel/route'

/** The contact details of the support. */
export const supportRoute = route('/support', () => import('./support_page'))

/** Frequently asked questions. */
export const faqRoute = route('/faq', () => import('./faq_page'))

export const bugReportRoute = route('/bug_report', () => import('./bug_report_page'))
