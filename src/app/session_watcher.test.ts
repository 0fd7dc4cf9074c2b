/*
 * Tests the order of steps at the end of a session, using a real `Feedback` and notifier but a
 * stub router. Navigating shows a message at once, so hiding the messages after navigation instead
 * of before it would remove that message too and fail the test.
 */
import { BehaviorSubject, NEVER } from 'rxjs'
import { expect, it } from 'vitest'
import { SessionEndNotifier } from '../domain/session/session_end_notifier'
import { BackButtonHandlerStack } from '../kernel/back_button'
import { Feedback } from '../kernel/feedback'
import { Router } from '../kernel/router'
import { UserFolder } from '../storage/user_folder'
import { renewSessionsAndHandleLogouts } from './session_watcher'

it('hides the user’s messages when the session ends, but not those of the launch page', () => {
  const openLaunchPage = () => feedback.showMessage('Log in to open the link.')
  // The router and `feedback` refer to each other. This works because `navigate` only runs once
  // both exist.
  const router = { pages: new BehaviorSubject([]), navigate: openLaunchPage }
  const feedback = new Feedback(new BackButtonHandlerStack(), router as never, () => 'usual', NEVER)
  const sessionEnd = new SessionEndNotifier()
  const instances = new Map<unknown, unknown>([
    [Router, router],
    [Feedback, feedback],
    [SessionEndNotifier, sessionEnd],
    [UserFolder, { current: NEVER }],
  ])
  // Subscribes once for both rounds. Classes missing from the map yield `undefined`, which is
  // enough where the result isn't used.
  renewSessionsAndHandleLogouts({ get: (key: unknown) => instances.get(key) } as never)
  for (const [why, texts] of [
    ['asked', ['Log in to open the link.']],
    ['refused', ['You’ve been logged out. Log in again.']],
  ] as const) {
    feedback.showMessage('The plan of Ridge is paid.', { type: 'successful', staysForFullTime: true })
    feedback.showMessage('Ridge wasn’t saved.', { type: 'error' })
    sessionEnd.ended.next(why)
    expect(feedback.messages.value.map(({ text }) => text)).toEqual(texts)
  }
})
