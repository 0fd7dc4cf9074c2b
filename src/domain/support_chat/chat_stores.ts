import * as z from 'zod/mini'
import { isoTimestampSchema } from '../../cloud/api_calls/support_chat'
import { provideWhileSignedIn } from '../../kernel/scope'
import { createOptionalSchema } from '../../models/json_schemas'
import { DbProvider } from '../../storage/db_provider'
import { type JsonObject, KeyValueStore } from '../../storage/key_value_store'
import { definePreferenceForAllUsers } from '../../storage/preference_store'
import { type ChatMessageModel, createStoredChatMessage, StoredChatMessage } from './chat_message'
import { supportChatTableName } from './unsent_messages'

export const millisecondsPerDay = 86_400_000

/** How long a conversation is kept after its last activity. Can be changed in the debug panel. */
export const chatSessionLifetimeMsPreference = definePreferenceForAllUsers(
  'support_chat_session_ttl_ms',
  z.number(),
  millisecondsPerDay,
)

const byTime = (a: ChatMessageModel, b: ChatMessageModel) => a.timestampMs - b.timestampMs

/** Stores the messages of the support chat. */
export class SupportChatDbProvider extends DbProvider<ChatMessageModel> {
  static readonly provided = provideWhileSignedIn(
    get => new SupportChatDbProvider(get(KeyValueStore), supportChatTableName, StoredChatMessage),
  )

  /** Returns all stored messages, oldest first. Deletes records that can't be read anymore. */
  async getMessages(): Promise<ChatMessageModel[]> {
    const records = await this.keyValueStore.getAll(this.box)
    const messages = records.map(record => this.read(record))
    const unreadable = records.filter((_, at) => !messages[at]).map(({ id }) => String(id))
    if (unreadable.length > 0) await this.keyValueStore.deleteKeys(this.box, unreadable)
    return messages.filter(message => message !== undefined).sort(byTime)
  }

  save(messages: readonly ChatMessageModel[]): Promise<boolean> {
    return this.keyValueStore.putAll(
      this.box,
      Object.fromEntries(messages.map(message => [message.id, createStoredChatMessage(message)])),
    )
  }

  deleteAll(ids: readonly string[]): Promise<void> {
    return this.keyValueStore.deleteKeys(this.box, ids)
  }
}

/** A conversation with Support. It expires after a day without activity. */
export interface ChatSessionModel {
  readonly id: string
  readonly userId: string
  readonly createdAtMs: number
  readonly lastActivityAtMs: number
  /** ID of the current handover to an agent, which is needed to cancel it. */
  readonly handoverId?: string | undefined
}

const StoredChatSession = z.pipe(
  z.object({
    session_id: z.string(),
    user_id: z.string(),
    created_at: isoTimestampSchema,
    last_activity_at: isoTimestampSchema,
    handover_id: createOptionalSchema(z.string()),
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

const storedSession = (session: ChatSessionModel): JsonObject => ({
  session_id: session.id,
  created_at: new Date(session.createdAtMs).toISOString(),
  last_activity_at: new Date(session.lastActivityAtMs).toISOString(),
  user_id: session.userId,
  ...(session.handoverId && { handover_id: session.handoverId }),
})

export class ChatSessionDbProvider extends DbProvider<ChatSessionModel> {
  static readonly provided = provideWhileSignedIn(
    get => new ChatSessionDbProvider(get(KeyValueStore), 'ChatSessionDB', StoredChatSession),
  )

  /** Returns all stored sessions, the most recently active one first. */
  async getAll(): Promise<ChatSessionModel[]> {
    const records = await this.keyValueStore.getAll(this.box)
    const sessions = records.flatMap(record => this.read(record) ?? [])
    return sessions.sort((a, b) => b.lastActivityAtMs - a.lastActivityAtMs)
  }

  save(session: ChatSessionModel): Promise<boolean> {
    return this.keyValueStore.put(this.box, session.id, storedSession(session))
  }
}
