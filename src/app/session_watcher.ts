import { AppLifeCycleTracker } from '../domain/session/app_life_cycle_tracker'
import { CrossWindowSessionSync } from '../domain/session/cross_window_session_sync'
import { SessionEndNotifier } from '../domain/session/session_end_notifier'
import { SessionRenewal } from '../domain/session/session_renewal'
import { launchPageRoute } from '../features/sign_in/sign_in_routes'
import { Feedback } from '../kernel/feedback'
import { Router } from '../kernel/router'
import type { DependencyScope } from '../kernel/scope'
import { defineTexts } from '../kernel/texts'
import { mapServiceResponses } from '../map_sdk/engine/map_service_response_cache'
import { UserFolder } from '../storage/user_folder'

const texts = defineTexts({
  refused: 'You’ve been logged out. Log in again.',
  deleted: 'Your account was deleted.',
})

/**
 * From now on, renews expired sessions, and opens the launch page when the user is signed out in any browser window.
 */
export function renewSessionsAndHandleLogouts(root: DependencyScope): void {
  root.get(SessionRenewal)
  root.get(CrossWindowSessionSync)
  root.get(AppLifeCycleTracker)
  root.get(UserFolder).current.subscribe(folder => mapServiceResponses.moveTo(folder?.nameOf('map')))
  root.get(SessionEndNotifier).ended.subscribe(why => {
    const feedback = root.get(Feedback)
    // The next user mustn't read messages to this one. Do this first: the launch page may have a message of its own, for
    // example about a link that waits for the next sign-in.
    for (const { id } of feedback.messages.value) feedback.hideMessage(id)
    root.get(Router).navigate(launchPageRoute)
    if (why !== 'asked') feedback.showMessage(texts[why], { staticText: true })
  })
}
