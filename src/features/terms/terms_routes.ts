import { route } from '../../kernel/route'

/** What users agree to, as it holds in their region. */
export const licenseRoute = route('/license', () => import('./license_page'))

export const softwareLicensesRoute = route('/software-licenses', () => import('./software_licenses_page'))
