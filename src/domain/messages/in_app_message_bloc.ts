import { BehaviorSubject } from 'rxjs'
import { inApp } from '../../kernel/scope'
import type { ReadonlyValue } from '../../kernel/state'
import { ChannelProvider } from '../../platform/channel_provider'
import { SessionEvents } from '../session/session_events'

export interface InAppMessage {
  readonly text: string
}

/** Short messages that the native app wants to show at once. The latest one is kept until the home is open. */
export class InAppMessageBloc {
  static readonly provided = inApp(get => new InAppMessageBloc(get(ChannelProvider), get(SessionEvents)))

  readonly #message = new BehaviorSubject<InAppMessage | undefined>(undefined)

  constructor(channel: Pick<ChannelProvider, 'addHandler'>, { ended }: Pick<SessionEvents, 'ended'>) {
    channel.addHandler({ method: 'inAppMessage', handle: text => text && this.#message.next({ text }) })
    // The message may have been for the previous user.
    ended.subscribe(() => this.#message.next(undefined))
  }

  get message(): ReadonlyValue<InAppMessage | undefined> {
    return this.#message
  }

  /** Call this when the message was read. A newer one stays. */
  clear(message: InAppMessage): void {
    if (this.#message.value === message) this.#message.next(undefined)
  }
}
