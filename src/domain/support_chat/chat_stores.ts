import * as z from 'zod/mini'
import { instant } from '../../cloud/operations/support_chat'
import { inApp } from '../../kernel/scope'
import { optional } from '../../models/json'
import { phoneChoice } from '../../storage/choices'
import { DbProvider } from '../../storage/db_provider'
import { type JsonRecord, KeyValueStore } from '../../storage/key_value_store'
import { type ChatMessageModel, StoredChatMessage, toStored } from './chat_message'

export const dayMs = 86_400_000

/** How long a conversation is kept after its last word. */
export const sessionLifetimeMs = phoneChoice('support_chat_session_ttl_ms', z.number(), dayMs)

const byTime = (a: ChatMessageModel, b: ChatMessageModel) => a.timestampMs - b.timestampMs

/** What was said in the support chat. */
export class SupportChatDbProvider extends DbProvider<ChatMessageModel> {
  static readonly provided = inApp(
    get => new SupportChatDbProvider(get(KeyValueStore), 'SupportChatDB', StoredChatMessage),
  )

  /** Oldest first. What can't be read any more is deleted. */
  async getMessages(): Promise<ChatMessageModel[]> {
    const records = await this.store.getAll(this.box)
    const messages = records.map(record => this.read(record))
    const unreadable = records.filter((_, at) => !messages[at]).map(({ id }) => String(id))
    if (unreadable.length > 0) await this.store.deleteKeys(this.box, unreadable)
    return messages.filter(message => message !== undefined).sort(byTime)
  }

  save(messages: readonly ChatMessageModel[]): Promise<boolean> {
    return this.store.putAll(this.box, Object.fromEntries(messages.map(message => [message.id, toStored(message)])))
  }

  deleteAll(ids: readonly string[]): Promise<void> {
    return this.store.deleteKeys(this.box, ids)
  }
}

/** One conversation with the support, from its first word until nobody has said anything for a day. */
export interface ChatSessionModel {
  readonly id: string
  readonly userId: string
  readonly createdAtMs: number
  readonly lastActivityAtMs: number
  /** Of the person who was asked for: without it nobody could be told that they aren't needed any more. */
  readonly handoverId?: string | undefined
}

const StoredChatSession = z.pipe(
  z.object({
    session_id: z.string(),
    user_id: z.string(),
    created_at: instant,
    last_activity_at: instant,
    handover_id: optional(z.string()),
  }),
  z.transform(
    (stored): ChatSessionModel => ({
      id: stored.session_id,
      userId: stored.user_id,
      createdAtMs: stored.created_at,
      lastActivityAtMs: stored.last_activity_at,
      handoverId: stored.handover_id,
    }),
  ),
)

const storedSession = (session: ChatSessionModel): JsonRecord => ({
  session_id: session.id,
  created_at: new Date(session.createdAtMs).toISOString(),
  last_activity_at: new Date(session.lastActivityAtMs).toISOString(),
  user_id: session.userId,
  ...(session.handoverId && { handover_id: session.handoverId }),
})

export class ChatSessionDbProvider extends DbProvider<ChatSessionModel> {
  static readonly provided = inApp(
    get => new ChatSessionDbProvider(get(KeyValueStore), 'ChatSessionDB', StoredChatSession),
  )

  /** The one with the latest word first. */
  async getAll(): Promise<ChatSessionModel[]> {
    const records = await this.store.getAll(this.box)
    const sessions = records.flatMap(record => this.read(record) ?? [])
    return sessions.sort((a, b) => b.lastActivityAtMs - a.lastActivityAtMs)
  }

  save(session: ChatSessionModel): Promise<boolean> {
    return this.store.put(this.box, session.id, storedSession(session))
  }
}
