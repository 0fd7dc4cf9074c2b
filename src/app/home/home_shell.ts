import { shell } from '../../kernel/route'
import { loadDateTypes } from '../../platform/date_types'

/**
 * The layout around all tabs of the home, with the tab bar. Its scope, which holds the instances for the signed-in
 * user, ends when the user is back on the launch page.
 */
export const homeShell = shell('/home', async () => {
  // Load `Temporal` together with the home: its pages need it, but those for signing in don't.
  const [page] = await Promise.all([import('./home_page'), loadDateTypes()])
  return page
})
