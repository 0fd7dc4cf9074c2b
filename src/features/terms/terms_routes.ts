import { defineRoute } from '../../kernel/route'

/** The terms of use for the user's region. */
export const termsOfUseRoute = defineRoute('/license', () => import('./terms_of_use_page'))

export const softwareLicensesRoute = defineRoute('/software-licenses', () => import('./software_licenses_page'))
