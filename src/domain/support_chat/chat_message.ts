import * as z from 'zod/mini'
import { ChatSourceModel } from '../../cloud/api_calls/chat_answer_sources'
import { isoTimestampSchema } from '../../cloud/api_calls/support_chat'
import { createLenientListSchema, createOptionalSchema, createRequiredEnumSchema } from '../../models/json_schemas'
import type { JsonObject } from '../../storage/key_value_store'
import { ChatButtonType, UiElementModel } from './buttons_in_chat_messages'
import { defineServerEnumFromList } from './define_server_enum_from_list'

const ChatMessageSender = defineServerEnumFromList('user', 'support', 'agent', 'system')

/** Notices and dividers that the app adds to the conversation. */
export type SystemMessageKey = (typeof SystemMessageKey.members)[number]
export const SystemMessageKey = defineServerEnumFromList(
  'connectingToAgent',
  'agentJoined',
  'agentSessionEnded',
  'handoverTimeout',
  'handoverFailed',
  'ticketCreated',
  'historyDivider',
  'newMessagesDivider',
)

/**
 * Status of a message of the user:
 * - `waits`: the message will be sent when there is a connection
 * - `sent`: the message was sent over the current connection
 * - `mayBeLost`: the connection broke after the message was sent
 * Undefined once the support service certainly has the message.
 */
export type MessageDeliveryStatus = (typeof Delivery.members)[number]
const Delivery = defineServerEnumFromList('waits', 'sent', 'mayBeLost')

export interface ChatMessageModel {
  readonly id: string
  readonly text: string
  readonly timestampMs: number
  readonly sender: (typeof ChatMessageSender.members)[number]
  readonly sessionId: string
  readonly userId: string
  readonly isStreaming?: boolean
  readonly sources?: readonly ChatSourceModel[]
  readonly metadata?: JsonObject | undefined
  readonly agentName?: string | undefined
  readonly systemKey?: SystemMessageKey | undefined
  /** 5 for thumbs up, 1 for thumbs down. */
  readonly feedbackRating?: number | undefined
  readonly uiElements?: readonly UiElementModel[]
  readonly delivery?: MessageDeliveryStatus | undefined
}

const StoredMessage = z.object({
  id: z.string(),
  text: z.string(),
  timestamp: isoTimestampSchema,
  sender: createRequiredEnumSchema(ChatMessageSender),
  sources: createLenientListSchema(ChatSourceModel, 'chat source'),
  metadata: createOptionalSchema(z.record(z.string(), z.unknown())),
  session_id: z.string(),
  user_id: z.string(),
  agent_name: createOptionalSchema(z.string()),
  system_key: SystemMessageKey.optional,
  feedback_rating: createOptionalSchema(z.number()),
  ui_elements: createLenientListSchema(UiElementModel, 'chat element'),
  delivery: Delivery.optional,
})

/** The format in which messages are stored on the phone. */
export const StoredChatMessage = z.pipe(
  StoredMessage,
  z.transform(
    (stored): ChatMessageModel => ({
      id: stored.id,
      text: stored.text,
      timestampMs: stored.timestamp,
      sender: stored.sender,
      sessionId: stored.session_id,
      userId: stored.user_id,
      sources: stored.sources,
      metadata: stored.metadata,
      agentName: stored.agent_name,
      systemKey: stored.system_key,
      feedbackRating: stored.feedback_rating,
      uiElements: stored.ui_elements,
      delivery: stored.delivery,
    }),
  ),
)

export const createStoredChatMessage = (message: ChatMessageModel): JsonObject => ({
  id: message.id,
  text: message.text,
  timestamp: new Date(message.timestampMs).toISOString(),
  sender: message.sender,
  sources: message.sources ?? null,
  metadata: message.metadata ?? null,
  is_streaming: false,
  session_id: message.sessionId,
  user_id: message.userId,
  agent_name: message.agentName ?? null,
  system_key: message.systemKey ?? null,
  feedback_rating: message.feedbackRating ?? null,
  ui_elements:
    message.uiElements?.map(({ type, ...element }) => ({ ...element, type: ChatButtonType.toWire(type) })) ?? null,
  ...(message.delivery && { delivery: message.delivery }),
})
