import { BehaviorSubject, pairwise } from 'rxjs'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { ChannelProvider } from '../../platform/native_app_bridge'
import { UserFolder } from '../../storage/user_folder'

export interface InAppMessage {
  readonly text: string
}

/** Short messages from the native app. The newest one is kept until the home page can show it. */
export class InAppMessageBloc {
  static readonly provided = provideWhileAppIsOpen(get => new InAppMessageBloc(get(ChannelProvider), get(UserFolder)))

  readonly #message = new BehaviorSubject<InAppMessage | undefined>(undefined)

  constructor(channel: Pick<ChannelProvider, 'addHandler'>, userFolder: Pick<UserFolder, 'current'>) {
    channel.addHandler({ method: 'inAppMessage', handle: text => text && this.#message.next({ text }) })
    // Drop the message when its user leaves. While the app starts, it may arrive before the user's folder is open.
    userFolder.current.pipe(pairwise()).subscribe(([previous]) => previous && this.#message.next(undefined))
  }

  get message(): ObservableValue<InAppMessage | undefined> {
    return this.#message
  }

  /** Removes a message that the user has read, unless a newer message has already replaced it. */
  clear(message: InAppMessage): void {
    if (this.#message.value === message) this.#message.next(undefined)
  }
}
