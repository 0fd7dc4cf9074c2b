import { route } from '../../kernel/route'

/** Asks whoever comes from a guided search for a fault whether it has helped. */
export const afterWizardBannerRoute = route('/after_wizard_banner', () => import('./after_wizard_banner_page'))
