import { BehaviorSubject, NEVER, type Observable } from 'rxjs'
import * as z from 'zod/mini'
import type { ObservableValue } from '../kernel/state'

export const InboxMessageFromPushService = z.object({
  id: z.string(),
  title: z.string(),
  sentAtMs: z.number(),
  isRead: z.boolean(),
  /** Additional data from the sender. */
  extras: z.record(z.string(), z.unknown()),
})
export type InboxMessageFromPushService = z.infer<typeof InboxMessageFromPushService>

type Properties = Readonly<Record<string, unknown>>

/**
 * Third-party service for notifications and inbox messages. It uses analytics events to decide which users get a
 * message. It may respond slowly, so only the inbox waits for it.
 */
export abstract class PushNotificationService {
  /** ID of this phone while a user is signed in. Undefined if no service is configured. */
  abstract getChannelId(): Promise<string | undefined>
  abstract setNamedUser(name: string): void
  abstract setNotificationsEnabled(isEnabled: boolean): void
  abstract track(name: string, properties: Properties): void
  /** Removes the phone from the service at sign-out, so that the next user doesn't get messages for this user. */
  abstract reset(): void

  /** Messages in the service's order. Undefined until they are loaded. */
  abstract readonly inbox: ObservableValue<readonly InboxMessageFromPushService[] | undefined>
  abstract refreshInbox(): Promise<void>
  /** Marks messages as read. If one fails, continues with the others, and rejects at the end. */
  abstract markRead(ids: readonly string[]): Promise<void>
  abstract deleteMessage(id: string): Promise<void>
  /** Loads the message as HTML, which may contain harmful code. */
  abstract loadContent(id: string): Promise<string>

  /** Keeps the inbox up to date. Returns a function that stops this. */
  abstract listen(): () => void
  /**
   * Emits when a notification arrives while the app is open. If several arrive within seconds, emits for the first one
   * at once, and later for all others together.
   */
  abstract readonly received: Observable<void>
}

/** Only records what would be sent. For tests, and for builds without a push service. */
export class InMemoryPushNotificationService extends PushNotificationService {
  channelId: string | undefined
  namedUser: string | undefined
  areNotificationsEnabled = true
  readonly events: { name: string; properties: Properties }[] = []
  readonly inbox = new BehaviorSubject<readonly InboxMessageFromPushService[] | undefined>([])
  readonly received: Observable<void> = NEVER

  async getChannelId(): Promise<string | undefined> {
    return this.channelId
  }
  setNamedUser(name: string): void {
    this.namedUser = name
  }
  track(name: string, properties: Properties): void {
    this.events.push({ name, properties })
  }
  setNotificationsEnabled(isEnabled: boolean): void {
    this.areNotificationsEnabled = isEnabled
  }
  reset(): void {
    this.namedUser = undefined
  }
  async refreshInbox(): Promise<void> {}
  async markRead(_ids: readonly string[]): Promise<void> {}
  async deleteMessage(_id: string): Promise<void> {}
  async loadContent(_id: string): Promise<string> {
    return ''
  }
  listen(): () => void {
    return () => {}
  }
}
