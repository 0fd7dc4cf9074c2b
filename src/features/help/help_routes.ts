import { defineRoute } from '../../kernel/route'

/** The contact details of the support. */
export const supportRoute = defineRoute('/support', () => import('./support_page'))

export const faqRoute = defineRoute('/faq', () => import('./faq_page'))

export const bugReportRoute = defineRoute('/bug_report', () => import('./bug_report_page'))
