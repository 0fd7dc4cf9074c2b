import { Subject } from 'rxjs'
import { provideWhileAppIsOpen } from '../../kernel/scope'

/** Why a session ended: the user signed out or left the demo, the server refused it, or the account was deleted. */
export type SessionEndReason = 'asked' | 'refused' | 'deleted'

/**
 * Emits when a session ends. In response, the app closes all pages that need a signed-in user, before `next` returns.
 */
export class SessionEndNotifier {
  static readonly provided = provideWhileAppIsOpen(() => new SessionEndNotifier())

  readonly ended = new Subject<SessionEndReason>()
}
