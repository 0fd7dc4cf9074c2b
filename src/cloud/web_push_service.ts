/*
 * Gives a browser a randomly named push channel and uses it to report state, fetch the inbox and
 * hear news. The channel name is the shared state: it is read once from the secure store, made on
 * demand if there is none, and cleared by reset, which also ends the news stream. A report the
 * server doesn't get is only logged, while a failed inbox request rejects to its caller. Work on
 * the inbox that spans an await holds on to the list it started with, because a sign-out replaces
 * that list.
 */
import { BehaviorSubject, combineLatest, distinctUntilChanged, map, NEVER, Subject, switchMap } from 'rxjs'
import * as z from 'zod/mini'
import { AppLogger } from '../diagnostics/app_logger'
import { LiveList } from '../kernel/live_list'
import type { Get } from '../kernel/scope'
import { settings } from '../kernel/settings'
import type { Value } from '../kernel/state'
import { LifeCycle } from '../platform/life_cycle'
import { NotificationPermission } from '../platform/notification_permission'
import { InboxMessage, PushService } from '../platform/push_service'
import { SecureStore } from '../platform/secure_store'
import { Choices, userChoice } from '../storage/choices'
import { ClearCacheUseCase } from '../storage/clear_cache_use_case'
import { sameValue } from '../utils/same_value'
import { CloudProvider } from './cloud_provider'
import { ConnectivityUseCase } from './connectivity_use_case'
import type { Operation } from './operation'
import {
  deleteInboxMessage,
  getInbox,
  getMessageContent,
  markInboxMessageRead,
  type PushChannelState,
  pushNewsUrl,
  removePushChannel,
  sendPushEvent,
  updatePushChannel,
} from './operations/push_service'
import { type PushNews, pushNews } from './push_news'

const channelKey = 'push_channel'
/** For those who open their inbox without a signal. */
const keptInbox = userChoice('inbox', z.array(InboxMessage), [])
/** What the service knows of the channel: that needn't be told at each start. */
const toldState = userChoice('push_told', z.record(z.string(), z.unknown()), {})

const newInbox = () => new LiveList<InboxMessage>(({ id }) => id, sameValue)

/**
 * The push service as a browser reaches it. Each sign-in gets a channel of its own, whose name nobody else knows: with it
 * goes whatever is still on its way to the last user, also when the phone has no signal at the sign-out.
 */
export class WebPushService extends PushService {
  static make(get: Get): PushService {
    const service = new WebPushService(
      get(CloudProvider),
      get(SecureStore),
      get(Choices),
      get(LifeCycle),
      get(ConnectivityUseCase),
      get(NotificationPermission),
      get(ClearCacheUseCase),
    )
    // An app that was closed in the middle of a sign-out finishes it at its next start.
    get(ClearCacheUseCase).register('push channel', () => service.reset())
    return service
  }

  readonly #channel = new BehaviorSubject<string | undefined>(undefined)
  readonly #received = new Subject<void>()
  /**
   * Kept after the first call, so that the store is read once. After a reset, the removed name is
   * therefore not read back.
   */
  #stored: Promise<void> | undefined
  #inbox = newInbox()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly store: Pick<SecureStore, 'read' | 'write'>,
    private readonly choices: Pick<Choices, 'of' | 'set' | 'change'>,
    private readonly lifeCycle: Pick<LifeCycle, 'state'>,
    private readonly connectivity: Pick<ConnectivityUseCase, 'online'>,
    private readonly permission: Pick<NotificationPermission, 'isGranted'>,
    private readonly clearCache: Pick<ClearCacheUseCase, 'due'>,
  ) {
    super()
  }

  async getChannelId(): Promise<string | undefined> {
    await this.#restore()
    const known = this.#channel.value
    if (known) return known
    const made = [...crypto.getRandomValues(new Uint8Array(16))]
      .map(byte => byte.toString(16).padStart(2, '0'))
      .join('')
    // In memory before it is stored, so that a second caller arriving during the write gets the
    // same name.
    this.#channel.next(made)
    await this.store.write(channelKey, made)
    return made
  }

  setNamedUser(namedUser: string): void {
    void this.#update({ namedUser })
  }

  /**
   * Tells the server of the switch and, when switching on, separately asks the browser for a
   * subscription. Switching off leaves the browser's subscription in place.
   */
  setNotificationsEnabled(isEnabled: boolean): void {
    void this.#update({ isEnabled })
    // A closed app must not go on telling what a guest's cameras see.
    const isGuest = this.clearCache.due === 'guest'
    // Without internet the browser's own service never answers.
    if (isEnabled && !isGuest && this.permission.isGranted && settings.pushKey) void this.#subscribe()
  }

  track(name: string, properties: Readonly<Record<string, unknown>>): void {
    const channel = this.#channel.value
    if (channel) void this.#tell(sendPushEvent(channel, name, properties))
  }

  async reset(): Promise<void> {
    // Replaced before the first await, so that a refresh still under way finds its list outdated
    // in #keep and doesn't store the last user's messages for the next one.
    this.#inbox = newInbox()
    // A start that finishes a sign-out doesn't know the channel yet.
    await this.#restore()
    const channel = this.#channel.value
    this.#channel.next(undefined)
    if (channel) {
      // Not awaited: without a signal the sign-out goes on, and the stored name is still cleared
      // below.
      void this.#tell(removePushChannel(channel))
      void this.#unsubscribe()
    }
    await this.store.write(channelKey, undefined)
  }

  get inbox(): Value<readonly InboxMessage[] | undefined> {
    const kept = this.choices.of(keptInbox).value
    // The kept list is empty by default, so an empty one says nothing about the inbox and isn't
    // restored.
    if (kept.length > 0) this.#inbox.restore(kept)
    return this.#inbox.records
  }

  async refreshInbox(): Promise<void> {
    await this.#restore()
    const [channel, inbox] = [this.#channel.value, this.#inbox]
    // Nobody is signed in, or the demo shows.
    if (!channel) return inbox.restore([])
    const answer = inbox.ask()
    // Keyed by id, a repeated message counts once: the ids a, b, a give the keys a and b, with the
    // later content of a.
    const messages = new Map((await this.cloud.send(getInbox(channel))).map(message => [message.id, message]))
    answer.putAll([...messages.keys()], id => messages.get(id) as InboxMessage)
    this.#keep(inbox)
  }

  async markRead(id: string): Promise<void> {
    const inbox = this.#inbox
    // Shown as read before the server answers. If the request fails, the flag is set to false and
    // the caller gets the error.
    inbox.change(id, () => ({ isRead: true }))
    try {
      await this.cloud.send(markInboxMessageRead(this.#channel.value ?? '', id))
      this.#keep(inbox)
    } catch (error) {
      inbox.change(id, () => ({ isRead: false }))
      throw error
    }
  }

  /**
   * Unlike markRead, changes the list only after the server has agreed, so a failed request leaves
   * the message in place.
   */
  async deleteMessage(id: string): Promise<void> {
    const inbox = this.#inbox
    await this.cloud.send(deleteInboxMessage(this.#channel.value ?? '', id))
    inbox.remove(id)
    this.#keep(inbox)
  }

  async loadContent(id: string): Promise<string> {
    await this.#restore()
    return (await this.cloud.send(getMessageContent(this.#channel.value ?? '', id))).html
  }

  get received(): Subject<void> {
    return this.#received
  }

  listen(): () => void {
    void this.#restore()
    const moments = combineLatest([this.#channel, this.lifeCycle.state.pipe(), this.connectivity.online.pipe()])
    // The line is open while the app is resumed, online and has a channel. If one of these goes
    // missing, the value turns undefined and switchMap drops the stream for NEVER; when it
    // returns, the same channel opens a new stream. Without distinctUntilChanged, a repeated state
    // would reconnect for nothing.
    const line = moments.pipe(
      map(([channel, state, isOnline]) => (state === 'resumed' && isOnline ? channel : undefined)),
      distinctUntilChanged(),
      switchMap(channel => (channel ? pushNews(pushNewsUrl(channel)) : NEVER)),
    )
    const listening = line.subscribe(news => this.#hear(news))
    const { serviceWorker } = navigator
    const hearWorker = ({ data }: MessageEvent) => data?.pushed && this.#received.next()
    serviceWorker?.addEventListener('message', hearWorker)
    return () => {
      listening.unsubscribe()
      serviceWorker?.removeEventListener('message', hearWorker)
    }
  }

  /**
   * News with a notification goes to the page's service worker and is announced at once. News
   * without one reloads the inbox, where a failure is only logged since no caller waits.
   */
  #hear({ notification }: PushNews): void {
    if (notification) {
      navigator.serviceWorker?.controller?.postMessage({ notification })
      this.#received.next()
    } else this.refreshInbox().catch(error => AppLogger.d(`The inbox stays as it was: ${error}`))
  }

  #restore(): Promise<void> {
    this.#stored ??= this.store.read(channelKey).then(channel => {
      if (channel && !this.#channel.value) this.#channel.next(channel)
    })
    return this.#stored
  }

  #keep(inbox: LiveList<InboxMessage>): void {
    if (inbox === this.#inbox) this.choices.set(keptInbox, [...(inbox.records.value ?? [])])
  }

  /**
   * Skips the request if the server already knows everything in the state. If it was told {
   * namedUser: 'us_1' }, an update with isEnabled true sends just isEnabled, and repeating it
   * sends nothing. A failed request isn't recorded, so the next identical call tries again.
   * Switching off doesn't make a channel just to say so.
   */
  async #update(state: PushChannelState): Promise<void> {
    const channel = state.isEnabled === false ? this.#channel.value : await this.getChannelId()
    if (!channel) return
    const { [channel]: told } = this.choices.of(toldState).value
    const known = { ...(told as PushChannelState | undefined), ...state }
    if (sameValue(told, known) || !(await this.#tell(updatePushChannel(channel, state)))) return
    // A sign-out during the request changes the channel, and what the old one was told is then not
    // recorded.
    if (channel === this.#channel.value)
      this.choices.change(toldState, now => ({ [channel]: { ...(now[channel] as object), ...state } }))
  }

  /** Nobody waits for what the service only has to know. */
  async #tell(operation: Operation<void>): Promise<boolean> {
    try {
      await this.cloud.send(operation)
      return true
    } catch (error) {
      AppLogger.d(`The push service wasn’t told: ${error}`)
      return false
    }
  }

  async #subscribe(): Promise<void> {
    try {
      const worker = await navigator.serviceWorker.ready
      const options = { userVisibleOnly: true, applicationServerKey: settings.pushKey }
      const subscription = await worker.pushManager.subscribe(options)
      await this.#update({ subscription: subscription.toJSON() })
    } catch (error) {
      AppLogger.i(`No notifications while the app is closed: ${error}`)
    }
  }

  async #unsubscribe(): Promise<void> {
    // Unlike ready, which stays pending without a worker, this resolves to undefined, and the
    // optional calls below then do nothing.
    const worker = await navigator.serviceWorker?.getRegistration()
    const subscription = await worker?.pushManager?.getSubscription().catch(() => null)
    await subscription?.unsubscribe().catch(error => AppLogger.w(`The browser keeps its subscription: ${error}`))
  }
}
