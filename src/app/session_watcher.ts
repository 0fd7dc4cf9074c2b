import { AppLifeCycleTracker } from '../domain/session/app_life_cycle_tracker'
import { OtherWindows } from '../domain/session/other_windows'
import { SessionEvents } from '../domain/session/session_events'
import { SessionRenewal } from '../domain/session/session_renewal'
import { launchRoute } from '../features/sign_in/sign_in_routes'
import { Feedback } from '../kernel/feedback'
import { Router } from '../kernel/router'
import type { Scope } from '../kernel/scope'
import { defineTexts } from '../kernel/texts'

const texts = defineTexts({
  refused: 'You’ve been logged out. Log in again.',
  deleted: 'Your account was deleted.',
})

/**
 * From now on, renews expired sessions, and opens the launch page when the user is signed out in any browser window.
 */
export function watchSession(root: Scope): void {
  root.get(SessionRenewal)
  root.get(OtherWindows)
  root.get(AppLifeCycleTracker)
  root.get(SessionEvents).ended.subscribe(why => {
    root.get(Router).navigate(launchRoute)
    if (why !== 'asked') root.get(Feedback).showMessage(texts[why], { staticText: true })
  })
}
