import { route } from '../../kernel/route'

export const launchRoute = route('/launch', () => import('./launch_page'), { enter: 'none' })
