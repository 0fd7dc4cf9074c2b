import { route } from '../../kernel/route'

/** The terms of use for the user's region. */
export const licenseRoute = route('/license', () => import('./license_page'))

export const softwareLicensesRoute = route('/software-licenses', () => import('./software_licenses_page'))
