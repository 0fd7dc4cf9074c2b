import { shell } from '../../kernel/route'
import { loadDateTypes } from '../../platform/date_types'

/** The frame of the signed-in app. What it holds lives until the user is back on the launch page. */
export const homeShell = shell('/home', async () => {
  // Its pages show dates; nothing before it does.
  const [page] = await Promise.all([import('./home_page'), loadDateTypes()])
  return page
})
