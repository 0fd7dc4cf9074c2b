import { Subject } from 'rxjs'
import { inApp } from '../../kernel/scope'

/** Why a session ended: the user signed out or left the demo, the server refused it, or the account was deleted. */
export type SessionEndReason = 'asked' | 'refused' | 'deleted'

/** Emits when a session ends. The app closes the home in response, before `next` returns. */
export class SessionEvents {
  static readonly provided = inApp(() => new SessionEvents())

  readonly ended = new Subject<SessionEndReason>()
}
