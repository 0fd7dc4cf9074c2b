import { route } from '../../kernel/route'

export const accountRoute = route('/home/account', () => import('./account_page'), { enter: 'none', tabOf: '/home' })
