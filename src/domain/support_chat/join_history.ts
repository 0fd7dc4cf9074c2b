import type { ConversationEventSubtype, ConversationHistoryModel } from '../../cloud/operations/support_chat'
import type { ChatMessageModel, SystemMessageKey } from './chat_message'

const senders = { user: 'user', ai: 'support', unknown: 'support', agent: 'agent', system: 'system' } as const

const keys: Readonly<Partial<Record<ConversationEventSubtype, SystemMessageKey>>> = {
  initiated: 'connectingToAgent',
  agentJoined: 'agentJoined',
  completed: 'agentSessionEnded',
  timeout: 'handoverTimeout',
  failed: 'handoverFailed',
}

/** What the support service has of a session, in its own order. */
export function toMessages(
  { messages, events }: ConversationHistoryModel,
  session: Pick<ChatMessageModel, 'sessionId' | 'userId'>,
): ChatMessageModel[] {
  const said = messages.map(
    (message): ChatMessageModel => ({
      ...session,
      id: message.message_id,
      text: message.content,
      timestampMs: message.timestamp,
      sender: senders[message.sender_type],
      agentName: message.agent_name,
      sources: message.sources,
    }),
  )
  const done = events.flatMap(({ event_id, event_subtype, timestamp, details }): ChatMessageModel[] => {
    const systemKey = keys[event_subtype]
    if (!systemKey) return []
    const id = `evt_${event_id}`
    return [
      { ...session, id, text: '', timestampMs: timestamp, sender: 'system', agentName: details?.agent_name, systemKey },
    ]
  })
  return [...said, ...done].sort((a, b) => a.timestampMs - b.timestampMs)
}

/** Whoever hears nothing sends again, and a slow line may bring both: within this time the same words are one question. */
const doubleWithinMs = 120_000

const contentOf = ({ sender, text, systemKey }: ChatMessageModel) => `${sender}|${systemKey ?? text.trim()}`

/**
 * Brings together what the phone shows and what the service has. The service's order counts; what it doesn't know stays
 * behind what it followed, and what is still to go out comes last. The service gives the user's messages ids of its own,
 * so they are known by their words and their order. `liveId` is the answer that is just being written before the user's
 * eyes.
 */
export function joinHistory(
  shown: readonly ChatMessageModel[],
  told: readonly ChatMessageModel[],
  { liveId, nowMs }: { readonly liveId: string | undefined; readonly nowMs: number },
): readonly ChatMessageModel[] {
  const toldIds = new Set(told.map(({ id }) => id))
  const left = new Set(shown)
  const partnerOf = (message: ChatMessageModel) => {
    const candidates = [...left]
    const isAlike = (each: ChatMessageModel) => !toldIds.has(each.id) && contentOf(each) === contentOf(message)
    return candidates.find(({ id }) => id === message.id) ?? candidates.find(isAlike)
  }
  const joined: ChatMessageModel[] = []
  const lastAsked = new Map<string, number>()
  /** Whether each question that waits for its answer is the second one of a pair. */
  const open: boolean[] = []
  for (const message of told) {
    const partner = partnerOf(message)
    if (partner) left.delete(partner)
    let isDouble = false
    if (message.sender === 'user') {
      const content = contentOf(message)
      isDouble = !partner && message.timestampMs - (lastAsked.get(content) ?? Number.NEGATIVE_INFINITY) < doubleWithinMs
      lastAsked.set(content, message.timestampMs)
      open.push(isDouble)
    } else if (message.sender === 'support') {
      isDouble = open.shift() === true && !partner
    }
    if (!isDouble) joined.push(partner ? withWord(partner, message, liveId) : message)
  }
  const unsent: ChatMessageModel[] = []
  shown.forEach((message, at) => {
    if (!left.has(message)) return
    if (message.delivery) {
      unsent.push(message)
      return
    }
    const former = shown.slice(0, at).findLast(each => joined.some(({ id }) => id === each.id))
    joined.splice(former ? joined.findIndex(({ id }) => id === former.id) + 1 : 0, 0, message)
  })
  return inTime([...joined, ...unsent], nowMs)
}

/** What the service has surely reached it, and is whole. */
function withWord(known: ChatMessageModel, told: ChatMessageModel, liveId: string | undefined): ChatMessageModel {
  if (known.delivery) return { ...known, delivery: undefined }
  const isBrokenOff = known.isStreaming && known.id !== liveId && told.text.length >= known.text.length
  return isBrokenOff ? { ...known, text: told.text, isStreaming: false } : known
}

/** The phone's clock and the service's differ, but nobody is answered before they ask, or in the future. */
function inTime(messages: readonly ChatMessageModel[], nowMs: number): readonly ChatMessageModel[] {
  let last = Number.NEGATIVE_INFINITY
  return messages.map(message => {
    last = Math.max(Math.min(message.timestampMs, nowMs), last + 1)
    return last === message.timestampMs ? message : { ...message, timestampMs: last }
  })
}
