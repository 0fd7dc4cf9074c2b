import { route } from '../../kernel/route'

/** The tab that tells when deer are on their feet. */
export const forecastRoute = route('/home/vovariri', () => import('./forecast_page'), { enter: 'none', tabOf: '/home' })
