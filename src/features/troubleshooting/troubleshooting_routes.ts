import { defineRoute } from '../../kernel/route'

/** Asks users who come from a troubleshooting wizard whether it has helped. */
export const troubleshootingFeedbackRoute = defineRoute(
  '/after_wizard_banner',
  () => import('./after_wizard_banner_page'),
)
