import { BehaviorSubject, NEVER, type Observable } from 'rxjs'
import * as z from 'zod/mini'
import type { Value } from '../kernel/state'

/** A message as the service keeps it. */
export const InboxMessage = z.object({
  id: z.string(),
  title: z.string(),
  sentAtMs: z.number(),
  isRead: z.boolean(),
  /** What its sender has attached. */
  extras: z.record(z.string(), z.unknown()),
})
export type InboxMessage = z.infer<typeof InboxMessage>

type Properties = Readonly<Record<string, unknown>>

/**
 * The outside service that brings notifications, keeps an inbox of messages, and takes events of its own to decide on them.
 * It may be silent for long: nobody waits for it who isn't reading its messages.
 */
export abstract class PushService {
  /** By which it knows this phone, as long as somebody is signed in. Undefined where there is no such service. */
  abstract getChannelId(): Promise<string | undefined>
  abstract setNamedUser(name: string): void
  abstract setNotificationsEnabled(isEnabled: boolean): void
  abstract track(name: string, properties: Properties): void
  /** The user has left: what comes for them from now on must not reach whoever is next. */
  abstract reset(): void

  /** In the service's order. Undefined until there is a first word of it. */
  abstract readonly inbox: Value<readonly InboxMessage[] | undefined>
  abstract refreshInbox(): Promise<void>
  abstract markRead(id: string): Promise<void>
  abstract deleteMessage(id: string): Promise<void>
  /** The message itself, as HTML of somebody else. */
  abstract loadContent(id: string): Promise<string>

  /** Keeps the inbox up to date from now on, until the returned function is called. */
  abstract listen(): () => void
  /** A notification has come while the app is open. */
  abstract readonly received: Observable<void>
}

/** Where no service is set up, and for tests: remembers what it was told. */
export class RecordingPushService extends PushService {
  channelId: string | undefined
  namedUser: string | undefined
  areNotificationsEnabled = true
  readonly events: { name: string; properties: Properties }[] = []
  readonly inbox = new BehaviorSubject<readonly InboxMessage[] | undefined>([])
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
  async markRead(_id: string): Promise<void> {}
  async deleteMessage(_id: string): Promise<void> {}
  async loadContent(_id: string): Promise<string> {
    return ''
  }
  listen(): () => void {
    return () => {}
  }
}
