import { BehaviorSubject } from 'rxjs'
import { inApp } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { ChannelProvider } from '../../platform/channel_provider'
import { SessionEvents } from '../session/session_events'

export interface InAppMessage {
  readonly text: string
}

/** Short texts that the program around the web view wants to be read at once. The newest waits until the home is open. */
export class InAppMessageBloc {
  static readonly provided = inApp(get => new InAppMessageBloc(get(ChannelProvider), get(SessionEvents)))

  readonly #message = new BehaviorSubject<InAppMessage | undefined>(undefined)

  constructor(channel: Pick<ChannelProvider, 'addHandler'>, { ended }: Pick<SessionEvents, 'ended'>) {
    channel.addHandler({ method: 'inAppMessage', handle: text => text && this.#message.next({ text }) })
    // It may have been for who has left.
    ended.subscribe(() => this.#message.next(undefined))
  }

  get message(): Value<InAppMessage | undefined> {
    return this.#message
  }

  /** It was read. One that has come since stays. */
  clear(message: InAppMessage): void {
    if (this.#message.value === message) this.#message.next(undefined)
  }
}
