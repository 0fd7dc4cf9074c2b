import { BehaviorSubject, combineLatest, filter, from, take } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import { DeduplicatedRequest } from '../../kernel/deduplicated_request'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { Poller } from '../../kernel/poller'
import { provideWhileSignedIn } from '../../kernel/scope'
import {
  createLoadedState,
  createLoadFailedState,
  createLoadingState,
  type Loadable,
  type ObservableValue,
} from '../../kernel/state'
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

  readonly #messages = new BehaviorSubject<Loadable<readonly LocalMessageModel[]>>({ status: 'loading' })
  readonly #failure = new BehaviorSubject<AppFailure | undefined>(undefined)
  readonly #disposables = new DisposableResources()
  readonly #load = new DeduplicatedRequest(() => this.#refresh())
  #polls = 0
  /** Polls the inbox after a notification, since the notification arrives before its message. */
  readonly #poller = new Poller(pollIntervalMs, async () => {
    if (this.#hasUnread) return 'done'
    await this.loadMessages()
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
    const parts = combineLatest([push.inbox.pipe(), this.#failure, from(tokens.getStoredUserId())])
    this.#disposables.add(
      parts.subscribe(([all, failure, userId]) => {
        const ownMessages = all?.flatMap(message => createMessageFromPushService(message, userId) ?? [])
        const loaded: Loadable<readonly LocalMessageModel[]> = ownMessages
          ? createLoadedState(ownMessages)
          : { status: 'loading' }
        this.#messages.next(failure ? createLoadFailedState(failure, loaded) : loaded)
      }),
    )
    this.#disposables.add(push.received.subscribe(() => void this.#pollForMessage()))
    this.#disposables.add(channel.addHandler({ method: 'receivePush', handle: () => void this.#pollForMessage() }))
    this.#disposables.add(this.#poller)
    this.#disposables.add(this.#load)
  }

  get messages(): ObservableValue<Loadable<readonly LocalMessageModel[]>> {
    return this.#messages
  }

  /** Loads the inbox. Never rejects: the result shows in `messages`. */
  loadMessages(): Promise<void> {
    return this.#load.run()
  }

  markRead({ id }: LocalMessageModel): Promise<void> {
    AppLogger.i(`Start to read message ${id}`)
    return this.#markRead([id])
  }

  /** Marks all messages as read. If one fails, continues with the others, and rejects at the end. */
  markAllRead(): Promise<void> {
    const unread = (this.#messages.value.data ?? []).filter(({ isRead }) => !isRead)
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
    return hasUnreadMessages(this.#messages.value.data)
  }

  async #markRead(ids: readonly string[]): Promise<void> {
    try {
      await this.push.markRead(ids)
    } catch (error) {
      if (AppFailure.from(error).status !== 404) throw error
      // Another phone may have deleted a message. But the service may also have lost this phone's registration, so only
      // the reloaded inbox tells whether something is still unread.
      await this.#load.run('after')
      if (this.#messages.value.data?.some(({ id, isRead }) => !isRead && ids.includes(id))) throw error
    }
  }

  async #refresh(): Promise<'ready' | 'failed'> {
    if (this.#failure.value && !this.#messages.value.data) this.#messages.next(createLoadingState())
    try {
      await this.push.refreshInbox()
      this.#failure.next(undefined)
      return 'ready'
    } catch (error) {
      this.#failure.next(AppFailure.from(error))
      return 'failed'
    }
  }

  async #pollForMessage(): Promise<void> {
    this.#poller.dispose()
    if (this.#hasUnread) return
    await this.loadMessages()
    if (this.#hasUnread || this.#disposables.isClosed) return
    this.#polls = 0
    this.#poller.start()
  }
}
