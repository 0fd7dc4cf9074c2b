import { Subject } from 'rxjs'
import { inApp } from '../../kernel/scope'

/** Why nobody is signed in any more: the user wanted it, the cloud has ended the session, or the account has gone. */
export type SessionEnd = 'asked' | 'refused' | 'deleted'

/** Tells the app, which then closes the home. It has closed when `next` returns. */
export class SessionEvents {
  static readonly provided = inApp(() => new SessionEvents())

  readonly ended = new Subject<SessionEnd>()
}
