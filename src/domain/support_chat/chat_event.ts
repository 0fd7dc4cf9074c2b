import * as z from 'zod/mini'
import { ChatSourceModel } from '../../cloud/api_calls/chat_answer_sources'
import {
  createLenientListSchema,
  createOptionalSchema,
  createRequiredEnumSchema,
  defineServerEnum,
  parseObjectWithSchema,
} from '../../models/json_schemas'
import { UiElementModel } from './buttons_in_chat_messages'

export type WsChatEventType = (typeof WsChatEventType.members)[number]
const WsChatEventType = defineServerEnum({
  start: 'start',
  chunk: 'chunk',
  source: 'source',
  metadata: 'metadata',
  end: 'end',
  error: 'error',
  info: 'info',
  handoverInitiated: 'handover_initiated',
  agentJoined: 'agent_joined',
  agentMessage: 'agent_message',
  agentTyping: 'agent_typing',
  ticketCreated: 'ticket_created',
  handoverComplete: 'handover_complete',
  handoverTimeout: 'handover_timeout',
  handoverFailed: 'handover_failed',
  auth: 'auth',
  greeting: 'greeting',
  unknown: 'unknown',
})

/** How the service has authenticated the user: by their own token, or only by the app's key. */
const WsChatAuthMethod = defineServerEnum({ jwt: 'jwt', apiKey: 'api_key' })

/** An event that the support service sends over the socket. */
export type WsChatEventModel = z.infer<typeof WsChatEventModel>
const WsChatEventModel = z.object({
  type: createRequiredEnumSchema({
    fromWire: wire => (wire === undefined ? undefined : (WsChatEventType.fromWire(wire) ?? 'unknown')),
  }),
  message_id: createOptionalSchema(z.string()),
  content: createOptionalSchema(z.string()),
  sources: createLenientListSchema(ChatSourceModel, 'chat source'),
  source: createOptionalSchema(ChatSourceModel),
  metadata: createOptionalSchema(z.record(z.string(), z.unknown())),
  handover_id: createOptionalSchema(z.string()),
  agent_name: createOptionalSchema(z.string()),
  user_id: createOptionalSchema(z.string()),
  auth_method: WsChatAuthMethod.optional,
  ui_elements: createLenientListSchema(UiElementModel, 'chat element'),
})

/** Parses an event from the socket. Returns undefined if it's invalid. */
export function parseChatEvent(text: string): WsChatEventModel | undefined {
  let frame: unknown
  try {
    frame = JSON.parse(text)
  } catch {
    return undefined
  }
  return parseObjectWithSchema(WsChatEventModel, frame, 'chat event')?.data
}
