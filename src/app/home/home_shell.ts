import { shell } from '../../kernel/route'

/** The frame of the signed-in app. What it binds lives until the user is back on the launch page. */
export const homeShell = shell('/home', ['/home/cameras', '/home/gallery/'], () => import('./home_page'))
