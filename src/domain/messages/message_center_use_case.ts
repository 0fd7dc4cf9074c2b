import { BehaviorSubject, combineLatest, filter, from, take } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { Poller } from '../../kernel/poller'
import { provideWhileSignedIn } from '../../kernel/scope'
import { ServerData } from '../../kernel/server_data'
import type { ObservableValue } from '../../kernel/state'
import { ChannelProvider } from '../../platform/native_app_bridge'
import { PushNotificationService } from '../../platform/push_service'
import { CamerasBloc } from '../devices/cameras_bloc'
import { TokenStorageUseCase } from '../session/token_storage_use_case'
import { createMessageFromPushService, hasUnreadMessages, type LocalMessageModel } from './local_message_model'

const pollIntervalMs = 10_000
const maxPolls = 6

/** The user's inbox. While a user is signed in, the push service keeps it up to date. */
export class MessageCenterUseCase {
  static readonly provided = provideWhileSignedIn(get => {
    const { container } = get(CamerasBloc)
    const firstList = container.pipe(
      filter(({ status }) => status !== 'loading'),
      take(1),
    )
    const center = new MessageCenterUseCase(
      get(PushNotificationService),
      get(TokenStorageUseCase),
      get(ChannelProvider),
    )
    // Load the inbox after the cameras, so that it doesn't delay them on a slow connection.
    center.#disposables.add(firstList.subscribe(() => center.#disposables.add(get(PushNotificationService).listen())))
    return center
  })

  readonly #messages = new BehaviorSubject<readonly LocalMessageModel[] | undefined>(undefined)
  readonly #disposables = new DisposableResources()
  /** Updates the inbox. Its messages are in `messages`. */
  readonly request = new ServerData<void>(() => this.push.refreshInbox())
  #polls = 0
  /** Polls the inbox after a notification, since the notification arrives before its message. */
  readonly #poller = new Poller(pollIntervalMs, async () => {
    if (this.#hasUnread) return 'done'
    await this.request.reload()
    return ++this.#polls < maxPolls ? 'again' : 'done'
  })

  constructor(
    private readonly push: Pick<
      PushNotificationService,
      'inbox' | 'refreshInbox' | 'markRead' | 'deleteMessage' | 'received'
    >,
    tokens: Pick<TokenStorageUseCase, 'getStoredUserId'>,
    channel: Pick<ChannelProvider, 'addHandler'>,
  ) {
    this.#disposables.add(
      combineLatest([push.inbox.pipe(), from(tokens.getStoredUserId())]).subscribe(([all, userId]) =>
        this.#messages.next(all?.flatMap(message => createMessageFromPushService(message, userId) ?? [])),
      ),
    )
    this.#disposables.add(push.received.subscribe(() => void this.#pollForMessage()))
    this.#disposables.add(channel.addHandler({ method: 'receivePush', handle: () => void this.#pollForMessage() }))
    this.#disposables.add(this.#poller)
    this.#disposables.add(this.request)
  }

  get messages(): ObservableValue<readonly LocalMessageModel[] | undefined> {
    return this.#messages
  }

  markRead({ id }: LocalMessageModel): Promise<void> {
    AppLogger.i(`Start to read message ${id}`)
    return this.#markRead([id])
  }

  /** Marks all messages as read. If one fails, continues with the others, and rejects at the end. */
  markAllRead(): Promise<void> {
    const unread = (this.#messages.value ?? []).filter(({ isRead }) => !isRead)
    AppLogger.i(`Start to read ${unread.length} messages`)
    return this.#markRead(unread.map(({ id }) => id))
  }

  deleteMessage({ id }: LocalMessageModel): Promise<void> {
    AppLogger.i(`Start to delete message ${id}`)
    return this.push.deleteMessage(id)
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  get #hasUnread(): boolean {
    return hasUnreadMessages(this.#messages.value)
  }

  async #markRead(ids: readonly string[]): Promise<void> {
    try {
      await this.push.markRead(ids)
    } catch (error) {
      if (AppFailure.from(error).status !== 404) throw error
      // Another phone may have deleted a message. But the service may also have lost this phone's registration, so only
      // the reloaded inbox tells whether something is still unread.
      await this.request.reload()
      if (this.#messages.value?.some(({ id, isRead }) => !isRead && ids.includes(id))) throw error
    }
  }

  async #pollForMessage(): Promise<void> {
    this.#poller.dispose()
    if (this.#hasUnread) return
    await this.request.reload()
    if (this.#hasUnread || this.#disposables.isClosed) return
    this.#polls = 0
    this.#poller.start()
  }
}
