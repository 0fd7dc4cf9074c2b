import { Subject } from 'rxjs'
import { inApp } from '../../kernel/scope'

/** Why nobody is signed in any more: the user wanted it, or the cloud has ended the session. */
export type SessionEnd = 'asked' | 'refused'

/** Tells the app, which then closes the home. It has closed when `next` returns. */
export class SessionEvents {
  static readonly provided = inApp(() => new SessionEvents())

  readonly ended = new Subject<SessionEnd>()
}
