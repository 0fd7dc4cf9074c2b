import * as z from 'zod/mini'
import {
  createLenientListSchema,
  createOptionalSchema,
  createRequiredEnumSchema,
  defineServerEnum,
} from '../../models/json_schemas'
import { buildApiPath, defineApiCall } from '../api_call'
import { ChatSourceModel } from './chat_answer_sources'

/** Parses an ISO 8601 string into milliseconds since 1970. */
export const isoTimestampSchema = z.pipe(
  z.string(),
  z.transform((text, context): number => {
    const ms = Date.parse(text)
    if (Number.isFinite(ms)) return ms
    context.issues.push({ code: 'custom', message: 'no time', input: text })
    return z.NEVER
  }),
)

/** Whether the assistant or a person answers. */
export type ChatHandoverState = 'aiActive' | 'handoverPending' | 'agentConnecting' | 'agentActive' | 'completed'

const statesByWord = new Map<string, ChatHandoverState>([
  ['handover_pending', 'handoverPending'],
  ['agent_connecting', 'agentConnecting'],
  ['agent_active', 'agentActive'],
])

/** Parses who answers in the chat. All states that aren't in `statesByWord` mean the assistant. */
const handoverState = z.pipe(
  z.string(),
  z.transform(text => statesByWord.get(text.toLowerCase().replace(' ', '_')) ?? 'aiActive'),
)

const ConversationSenderType = defineServerEnum({
  user: 'user',
  ai: 'ai',
  agent: 'agent',
  system: 'system',
  unknown: 'unknown',
})

export type ConversationEventSubtype = (typeof ConversationEventSubtype.members)[number]
export const ConversationEventSubtype = defineServerEnum({
  initiated: 'initiated',
  agentJoined: 'agent_joined',
  completed: 'completed',
  timeout: 'timeout',
  failed: 'failed',
  cancelled: 'cancelled',
  restored: 'restored',
  unknown: 'unknown',
})

const ConversationMessageModel = z.object({
  message_id: z.string(),
  sender_type: ConversationSenderType.or('unknown'),
  content: z.string(),
  timestamp: isoTimestampSchema,
  agent_name: createOptionalSchema(z.string()),
  sources: createLenientListSchema(ChatSourceModel, 'chat source'),
})

const ConversationEventModel = z.object({
  event_id: z.string(),
  event_subtype: createRequiredEnumSchema(ConversationEventSubtype),
  timestamp: isoTimestampSchema,
  details: createOptionalSchema(z.object({ agent_name: createOptionalSchema(z.string()) })),
})

export type ConversationHistoryModel = z.infer<typeof ConversationHistoryModel>
const ConversationHistoryModel = z.object({
  summary: z.object({ current_state: handoverState }),
  messages: createLenientListSchema(ConversationMessageModel, 'chat message'),
  events: createLenientListSchema(ConversationEventModel, 'chat event'),
})

const limits = { idleTimeoutMs: 30_000 }

/**
 * Loads the whole conversation. The app can't request only the messages after a certain time, since the phone's clock
 * may be wrong.
 */
export const getConversationHistory = (sessionId: string, idleTimeoutMs: number) =>
  defineApiCall('GET', buildApiPath`/api/v4/conversation/${sessionId}`, {
    responseSchema: ConversationHistoryModel,
    idleTimeoutMs,
  })

export type RequestedHandover = z.infer<typeof HandoverInitiateResponseModel>
const HandoverInitiateResponseModel = z.object({
  handover_id: z.string(),
  /** Only `agentConnecting` means that a person will join. */
  outcome: defineServerEnum({
    agentConnecting: 'agent_connecting',
    ticketCreated: 'ticket_created',
    failed: 'failed',
    cancelled: 'cancelled',
  }).optional,
})

/**
 * Requests a handover: a person takes over the chat from the assistant. If this response is lost, load the
 * conversation's history, which contains the state of the handover.
 */
export const initiateHandover = (sessionId: string, userId: string) =>
  defineApiCall('POST', '/api/v4/handover/initiate', {
    body: { session_id: sessionId, user_id: userId, reason: 'Customer requested live agent' },
    responseSchema: HandoverInitiateResponseModel,
    ...limits,
  })

export const cancelHandover = (handoverId: string) =>
  defineApiCall('POST', buildApiPath`/api/v4/handover/${handoverId}/cancel`, { ifOutcomeUnknown: 'repeat', ...limits })

export const submitFeedback = (sessionId: string, messageId: string, rating: number, comment: string) =>
  defineApiCall('POST', '/api/v4/feedback', {
    body: { session_id: sessionId, rating, message_id: messageId, comment },
    ifOutcomeUnknown: 'repeat',
    ...limits,
  })
