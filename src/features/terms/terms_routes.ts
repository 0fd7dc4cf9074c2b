import { route } from '../../kernel/route'

/** The terms of use for the user's region. */
export const termsOfUseRoute = route('/license', () => import('./terms_of_use_page'))

export const softwareLicensesRoute = route('/software-licenses', () => import('./software_licenses_page'))
