import {
  BehaviorSubject,
  combineLatest,
  distinctUntilChanged,
  map,
  NEVER,
  Subject,
  share,
  switchMap,
  throttleTime,
} from 'rxjs'
import * as z from 'zod/mini'
import { AppLogger } from '../diagnostics/app_logger'
import { appBuildTimeSettings } from '../kernel/build_time_settings'
import { AppFailure } from '../kernel/failure'
import { OptimisticList } from '../kernel/optimistic_list'
import type { DependencyGetter } from '../kernel/scope'
import type { ObservableValue } from '../kernel/state'
import { AppLifeCycle } from '../platform/life_cycle'
import { NotificationPermissionService } from '../platform/notification_permission_service'
import { InboxMessageFromPushService, PushNotificationService } from '../platform/push_service'
import { defineUserPreference } from '../storage/preference_store'
import { UserFolder } from '../storage/user_folder'
import { isDeepEqual } from '../utils/is_deep_equal'
import type { ApiCall } from './api_call'
import {
  deleteInboxMessage,
  getInboxMessageContent,
  getInboxMessages,
  getPushMessageSocketUrl,
  markInboxMessageRead,
  type PushNotificationRegistration,
  removePushNotificationRegistration,
  sendAnalyticsToPushService,
  updatePushNotificationRegistration,
} from './api_calls/push_service'
import { CloudProvider } from './cloud_provider'
import { ConnectivityUseCase } from './connectivity_use_case'
import { createPushServiceMessageStream, type PushServiceMessage } from './push_messages'

const channelKey = 'push_channel'
/** Shown when the inbox is opened offline. */
const cachedInbox = defineUserPreference('inbox', z.array(InboxMessageFromPushService), [])
/**
 * The data that the push service has already received about this browser, such as whether notifications are turned
 * on. It's stored, so that the app doesn't send the same data again at each start.
 */
const sentState = defineUserPreference('push_told', z.record(z.string(), z.unknown()), {})

/** How many requests to send at the same time if the user marks all messages as read. */
const maxParallelRequests = 6

/**
 * A camera can send many photos in a row. With 60 devices, the app sends about ten requests after a notification, so it
 * only does so once in this time.
 */
const receivedIntervalMs = 15_000

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  userFolder: get(UserFolder),
  lifeCycle: get(AppLifeCycle),
  connectivity: get(ConnectivityUseCase),
  permission: get(NotificationPermissionService),
})

const newInbox = () => new OptimisticList<InboxMessageFromPushService>(({ id }) => id, isDeepEqual)

/**
 * Push service for browsers. Each sign-in uses a new channel with a random name. So after a sign-out, messages for the
 * previous user no longer reach the phone, even if it was offline during the sign-out.
 */
export class WebPushNotificationService extends PushNotificationService {
  static make(get: DependencyGetter): PushNotificationService {
    return new WebPushNotificationService(dependenciesOf(get))
  }

  readonly #channel = new BehaviorSubject<string | undefined>(undefined)
  readonly #notifications = new Subject<void>()
  readonly received = this.#notifications.pipe(
    throttleTime(receivedIntervalMs, undefined, { leading: true, trailing: true }),
    share(),
  )
  #stored: Promise<void> | undefined
  #inbox = newInbox()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    super()
    services.userFolder.current.subscribe(() => this.#forget())
  }

  async getChannelId(): Promise<string | undefined> {
    // At a sign-out, this is called just before the folder is left.
    if (this.#channel.value) return this.#channel.value
    const folder = this.services.userFolder.current.value
    await this.#restore()
    if (!folder || folder !== this.services.userFolder.current.value) return undefined
    if (this.#channel.value) return this.#channel.value
    const created = [...crypto.getRandomValues(new Uint8Array(16))]
      .map(byte => byte.toString(16).padStart(2, '0'))
      .join('')
    this.#channel.next(created)
    await folder.secureStore.write(channelKey, created)
    return created
  }

  setNamedUser(namedUser: string): void {
    void this.#update({ namedUser })
  }

  setNotificationsEnabled(isEnabled: boolean): void {
    void this.#update({ isEnabled })
    // Don't wait for the subscription: without a connection, the browser's `subscribe` never settles.
    if (isEnabled && this.services.permission.isGranted && appBuildTimeSettings.pushKey) void this.#subscribe()
  }

  track(name: string, properties: Readonly<Record<string, unknown>>): void {
    const channel = this.#channel.value
    if (channel) void this.#trySend(sendAnalyticsToPushService(channel, name, properties))
  }

  async reset(): Promise<void> {
    const texts = this.services.userFolder.current.value?.secureStore
    const current = this.#channel.value
    this.#forget()
    this.#stored = Promise.resolve()
    void this.#unsubscribe()
    const channel = current ?? (await texts?.read(channelKey))
    if (channel) void this.#trySend(removePushNotificationRegistration(channel))
    await Promise.all([texts?.write(channelKey, undefined), this.#closeNotifications()])
  }

  get inbox(): ObservableValue<readonly InboxMessageFromPushService[] | undefined> {
    const cached = this.services.userFolder.current.value?.preferences.of(cachedInbox).value
    if (cached?.length) this.#inbox.setCached(cached)
    return this.#inbox.records
  }

  async refreshInbox(): Promise<void> {
    await this.#restore()
    const [channel, inbox] = [this.#channel.value, this.#inbox]
    // Without a channel, the user is signed out or in demo mode: show an empty inbox.
    if (!channel) return inbox.setCached([])
    const request = inbox.startRequest()
    request.replaceAll(await this.services.cloud.send(getInboxMessages(channel)))
    this.#cache(inbox)
  }

  async markRead(ids: readonly string[]): Promise<void> {
    const [inbox, channel] = [this.#inbox, this.#channel.value ?? '']
    inbox.changeAll(ids, () => ({ isRead: true }))
    const failures = new Map<string, AppFailure>()
    let lostConnection: AppFailure | undefined
    // All loops take their messages from the same iterator, so this sends a few requests at a time.
    const remaining = ids.values()
    const sendRemaining = async () => {
      for (const id of remaining) {
        try {
          if (lostConnection) throw lostConnection
          await this.services.cloud.send(markInboxMessageRead(channel, id))
        } catch (error) {
          const failure = AppFailure.from(error)
          if (failure.isConnectionFailure) lostConnection = failure
          failures.set(id, failure)
        }
      }
    }
    await Promise.all(Array.from({ length: maxParallelRequests }, sendRemaining))
    // Also sets the successful ones again: the inbox may have been reloaded before their requests.
    inbox.changeAll(ids, ({ id }) => ({ isRead: !failures.has(id) }))
    this.#cache(inbox)
    const [failure] = failures.values()
    if (failure) throw failure
  }

  async deleteMessage(id: string): Promise<void> {
    const inbox = this.#inbox
    await this.services.cloud.send(deleteInboxMessage(this.#channel.value ?? '', id))
    inbox.remove(id)
    this.#cache(inbox)
  }

  async loadContent(id: string): Promise<string> {
    await this.#restore()
    return (await this.services.cloud.send(getInboxMessageContent(this.#channel.value ?? '', id))).html
  }

  listen(): () => void {
    void this.#restore()
    const situation = combineLatest([
      this.#channel,
      this.services.lifeCycle.state.pipe(),
      this.services.connectivity.online.pipe(),
    ])
    const messages = situation.pipe(
      map(([channel, state, isOnline]) => (state === 'resumed' && isOnline ? channel : undefined)),
      distinctUntilChanged(),
      switchMap(channel => (channel ? createPushServiceMessageStream(getPushMessageSocketUrl(channel)) : NEVER)),
    )
    const subscription = messages.subscribe(message => this.#onMessage(message))
    const { serviceWorker } = navigator
    const onWorkerMessage = ({ data }: MessageEvent) => data?.pushed && this.#notifications.next()
    serviceWorker?.addEventListener('message', onWorkerMessage)
    return () => {
      subscription.unsubscribe()
      serviceWorker?.removeEventListener('message', onWorkerMessage)
    }
  }

  #onMessage({ notification }: PushServiceMessage): void {
    if (notification) {
      navigator.serviceWorker?.controller?.postMessage({ notification })
      this.#notifications.next()
    } else this.refreshInbox().catch(error => AppLogger.d(`The inbox stays as it was: ${error}`))
  }

  #restore(): Promise<void> {
    this.#stored ??= this.#readChannel()
    return this.#stored
  }

  async #readChannel(): Promise<void> {
    const folder = this.services.userFolder.current.value
    const channel = await folder?.secureStore.read(channelKey)
    const isCurrent = folder === this.services.userFolder.current.value
    if (channel && isCurrent && !this.#channel.value) this.#channel.next(channel)
  }

  #forget(): void {
    this.#stored = undefined
    this.#inbox = newInbox()
    this.#channel.next(undefined)
  }

  #cache(inbox: OptimisticList<InboxMessageFromPushService>): void {
    if (inbox === this.#inbox)
      this.services.userFolder.current.value?.preferences.set(cachedInbox, [...(inbox.records.value ?? [])])
  }

  async #update(state: PushNotificationRegistration): Promise<void> {
    const channel = state.isEnabled === false ? this.#channel.value : await this.getChannelId()
    const preferences = this.services.userFolder.current.value?.preferences
    if (!channel || !preferences) return
    const { [channel]: sent } = preferences.of(sentState).value
    const next = { ...(sent as PushNotificationRegistration | undefined), ...state }
    if (isDeepEqual(sent, next) || !(await this.#trySend(updatePushNotificationRegistration(channel, state)))) return
    if (channel === this.#channel.value)
      preferences.change(sentState, now => ({ [channel]: { ...(now[channel] as object), ...state } }))
  }

  /** Resolves to whether the request succeeded. Failures are only logged. */
  async #trySend(apiCall: ApiCall<void>): Promise<boolean> {
    try {
      await this.services.cloud.send(apiCall)
      return true
    } catch (error) {
      AppLogger.d(`The push service wasn’t told: ${error}`)
      return false
    }
  }

  async #subscribe(): Promise<void> {
    try {
      // Guests aren't subscribed to notifications that arrive while the app is closed. Such a notification could stay
      // on the phone after the guest's session, and a guest's data must not stay there.
      if (!this.services.userFolder.isRemembered) return
      const worker = await navigator.serviceWorker.ready
      const options = { userVisibleOnly: true, applicationServerKey: appBuildTimeSettings.pushKey }
      const subscription = await worker.pushManager.subscribe(options)
      await this.#update({ subscription: subscription.toJSON() })
    } catch (error) {
      AppLogger.i(`No notifications while the app is closed: ${error}`)
    }
  }

  /** Removes the notifications that the phone still shows: they name the previous user's cameras. */
  async #closeNotifications(): Promise<void> {
    const worker = await navigator.serviceWorker?.getRegistration()
    for (const notification of (await worker?.getNotifications?.()) ?? []) notification.close()
  }

  async #unsubscribe(): Promise<void> {
    const worker = await navigator.serviceWorker?.getRegistration()
    const subscription = await worker?.pushManager?.getSubscription().catch(() => null)
    await subscription?.unsubscribe().catch(error => AppLogger.w(`The browser keeps its subscription: ${error}`))
  }
}
