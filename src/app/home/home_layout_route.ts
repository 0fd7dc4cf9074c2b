import { defineLayoutRoute } from '../../kernel/route'
import { loadTemporalPolyfill } from '../../platform/temporal_polyfill'

/**
 * The layout around all tabs of the home, with the tab bar. Its scope, which holds the instances for the signed-in
 * user, ends when the user is back on the launch page.
 */
export const homeLayoutRoute = defineLayoutRoute('/home', async () => {
  // Load `Temporal` together with the home: its pages need it, but those for signing in don't.
  const [page] = await Promise.all([import('./home_page'), loadTemporalPolyfill()])
  return page
})
