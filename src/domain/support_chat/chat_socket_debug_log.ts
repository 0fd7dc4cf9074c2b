import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../../kernel/state'
import type { WsChatEventModel } from './chat_event'

interface WsEventLogEntry {
  readonly direction: 'sent' | 'received'
  readonly eventType: string
  readonly atMs: number
  readonly summary: string
  readonly payload: string
}

const truncate = (text = '', maxLength = 60) => (text.length > maxLength ? `${text.slice(0, maxLength)}…` : text)

function summaryOf(event: WsChatEventModel): string {
  const { type, content, source, sources, metadata = {}, agent_name = '' } = event
  if (type === 'chunk') return truncate(content, 40)
  if (type === 'source') return source?.title ?? (sources.length > 0 ? `${sources.length} sources` : '')
  if (type === 'metadata') return Object.keys(metadata).join(', ')
  return type === 'agentTyping' ? agent_name : truncate(content)
}

/** Log of the socket's traffic for the debug panel. Records nothing while the panel is disabled. */
export class ChatSocketDebugLog {
  readonly #entries = new BehaviorSubject<readonly WsEventLogEntry[]>([])

  constructor(private readonly isEnabled: () => boolean) {}

  get entries(): ObservableValue<readonly WsEventLogEntry[]> {
    return this.#entries
  }

  addReceived(event: WsChatEventModel, frame: string): void {
    const payload = () => JSON.stringify(JSON.parse(frame), null, 2)
    this.#add('received', event.type, summaryOf(event), payload)
  }

  addSent(sessionId: string, userId: string, text: string): void {
    const payload = () => `session_id: ${sessionId}\nuser_id: ${userId}\nmessage: ${text}`
    this.#add('sent', 'message', truncate(text), payload)
  }

  clear(): void {
    this.#entries.next([])
  }

  #add(direction: WsEventLogEntry['direction'], eventType: string, summary: string, payload: () => string): void {
    if (!this.isEnabled()) return
    const entry = { direction, eventType, atMs: Date.now(), summary, payload: payload() }
    this.#entries.next([...this.#entries.value, entry])
  }
}
