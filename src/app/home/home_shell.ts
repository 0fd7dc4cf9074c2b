import { shell } from '../../kernel/route'
import { homeTabs } from './home_tabs'

const paths = homeTabs.map(({ path }) => path)

/** The frame of the signed-in app. What it binds lives until the user is back on the launch page. */
export const homeShell = shell('/home', paths, () => import('./home_page'))
