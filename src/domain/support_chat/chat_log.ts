import type { WsChatEventModel } from './chat_event'

/** One thing that went over the line, for whoever looks for a fault in the chat. */
export interface WsEventLogEntry {
  readonly direction: 'sent' | 'received'
  readonly eventType: string
  readonly atMs: number
  readonly summary: string
  readonly payload: string
}

const cut = (text = '', most = 60) => (text.length > most ? `${text.slice(0, most)}…` : text)

function summaryOf(event: WsChatEventModel): string {
  const { type, content, source, sources, metadata = {}, agent_name = '' } = event
  if (type === 'chunk') return cut(content, 40)
  if (type === 'source') return source?.title ?? (sources.length > 0 ? `${sources.length} sources` : '')
  if (type === 'metadata') return Object.keys(metadata).join(', ')
  return type === 'agentTyping' ? agent_name : cut(content)
}

export const receivedEntry = (event: WsChatEventModel, frame: string): WsEventLogEntry => ({
  direction: 'received',
  eventType: event.type,
  atMs: Date.now(),
  summary: summaryOf(event),
  payload: JSON.stringify(JSON.parse(frame), null, 2),
})

export const sentEntry = (sessionId: string, userId: string, text: string): WsEventLogEntry => ({
  direction: 'sent',
  eventType: 'message',
  atMs: Date.now(),
  summary: cut(text),
  payload: `session_id: ${sessionId}\nuser_id: ${userId}\nmessage: ${text}`,
})
