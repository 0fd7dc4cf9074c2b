import type { ConversationEventSubtype, ConversationHistoryModel } from '../../cloud/api_calls/support_chat'
import type { ChatMessageModel, SystemMessageKey } from './chat_message'

const senders = { user: 'user', ai: 'support', unknown: 'support', agent: 'agent', system: 'system' } as const

const noticeKeys: Readonly<Partial<Record<ConversationEventSubtype, SystemMessageKey>>> = {
  initiated: 'connectingToAgent',
  agentJoined: 'agentJoined',
  completed: 'agentSessionEnded',
  timeout: 'handoverTimeout',
  failed: 'handoverFailed',
}

/** Converts the service's history of a session to messages, oldest first. */
export function convertChatHistoryToMessages(
  { messages, events }: ConversationHistoryModel,
  session: Pick<ChatMessageModel, 'sessionId' | 'userId'>,
): ChatMessageModel[] {
  const chatMessages = messages.map(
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
  const notices = events.flatMap(({ event_id, event_subtype, timestamp, details }): ChatMessageModel[] => {
    const systemKey = noticeKeys[event_subtype]
    if (!systemKey) return []
    const id = `evt_${event_id}`
    return [
      { ...session, id, text: '', timestampMs: timestamp, sender: 'system', agentName: details?.agent_name, systemKey },
    ]
  })
  return [...chatMessages, ...notices].sort((a, b) => a.timestampMs - b.timestampMs)
}

/**
 * A message that seems lost is sent again, and on a slow connection both may arrive. Equal messages within this time
 * count as one.
 */
const duplicateWithinMs = 120_000

const contentOf = ({ sender, text, systemKey }: ChatMessageModel) => `${sender}|${systemKey ?? text.trim()}`

/**
 * Merges the displayed messages with the service's history, in the order of the history. A displayed message that is
 * missing in the history stays after the message that it followed; unsent messages come last. The service assigns other
 * IDs to the user's messages, so they are matched by text and order. `liveId` is the ID of the answer that is being
 * received.
 */
export function mergeServerHistoryIntoChat(
  shown: readonly ChatMessageModel[],
  history: readonly ChatMessageModel[],
  { liveId, nowMs }: { readonly liveId: string | undefined; readonly nowMs: number },
): readonly ChatMessageModel[] {
  const historyIds = new Set(history.map(({ id }) => id))
  const unmatched = new Set(shown)
  const findDisplayed = (message: ChatMessageModel) => {
    const candidates = [...unmatched]
    const isAlike = (each: ChatMessageModel) => !historyIds.has(each.id) && contentOf(each) === contentOf(message)
    return candidates.find(({ id }) => id === message.id) ?? candidates.find(isAlike)
  }
  const merged: ChatMessageModel[] = []
  const lastSentAt = new Map<string, number>()
  /**
   * The user's questions whose answers come later in the history, oldest first. `true` means that the question is
   * left out as a duplicate. Then its answer is left out, too, unless the answer is already displayed.
   */
  const unansweredDuplicates: boolean[] = []
  for (const message of history) {
    const displayed = findDisplayed(message)
    if (displayed) unmatched.delete(displayed)
    let isDuplicate = false
    if (message.sender === 'user') {
      const content = contentOf(message)
      isDuplicate =
        !displayed && message.timestampMs - (lastSentAt.get(content) ?? Number.NEGATIVE_INFINITY) < duplicateWithinMs
      lastSentAt.set(content, message.timestampMs)
      unansweredDuplicates.push(isDuplicate)
    } else if (message.sender === 'support') {
      isDuplicate = unansweredDuplicates.shift() === true && !displayed
    }
    if (!isDuplicate) merged.push(displayed ? updateDisplayed(displayed, message, liveId) : message)
  }
  const unsent: ChatMessageModel[] = []
  shown.forEach((message, at) => {
    if (!unmatched.has(message)) return
    if (message.delivery) {
      unsent.push(message)
      return
    }
    const predecessor = shown.slice(0, at).findLast(each => merged.some(({ id }) => id === each.id))
    merged.splice(predecessor ? merged.findIndex(({ id }) => id === predecessor.id) + 1 : 0, 0, message)
  })
  return inChronologicalOrder([...merged, ...unsent], nowMs)
}

/**
 * Updates a displayed message that was found in the history: marks it as delivered, or completes an interrupted answer.
 */
function updateDisplayed(
  displayed: ChatMessageModel,
  message: ChatMessageModel,
  liveId: string | undefined,
): ChatMessageModel {
  if (displayed.delivery) return { ...displayed, delivery: undefined }
  const isInterrupted = displayed.isStreaming && displayed.id !== liveId && message.text.length >= displayed.text.length
  return isInterrupted ? { ...displayed, text: message.text, isStreaming: false } : displayed
}

/**
 * Adjusts timestamps so that they increase from message to message and aren't in the future. The original timestamps
 * may be out of order, because some come from the phone's clock and others from the clock of the chat service.
 */
function inChronologicalOrder(messages: readonly ChatMessageModel[], nowMs: number): readonly ChatMessageModel[] {
  let last = Number.NEGATIVE_INFINITY
  return messages.map(message => {
    last = Math.max(Math.min(message.timestampMs, nowMs), last + 1)
    return last === message.timestampMs ? message : { ...message, timestampMs: last }
  })
}
