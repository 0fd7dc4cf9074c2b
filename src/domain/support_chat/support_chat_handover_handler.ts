import { BehaviorSubject } from 'rxjs'
import type { ChatHandoverState, RequestedHandover } from '../../cloud/api_calls/support_chat'
import type { ObservableValue } from '../../kernel/state'
import type { WsChatEventModel, WsChatEventType } from './chat_event'
import type { SystemMessageKey } from './chat_message'
import type { SupportChatConversation } from './support_chat_conversation'

const typingMs = 5000
/**
 * The service may report twice that nobody is free: as an event, and in the response to the request. Equal notices within
 * this time count as one. If the user asks again later, they get an answer again.
 */
const sameNoticeMs = 10_000

/**
 * Events that end a handover (a chat with a human agent), and the notice that is shown for each. After a handover,
 * the AI assistant answers again.
 */
const noticeOfEnding: Readonly<Partial<Record<WsChatEventType, SystemMessageKey>>> = {
  handoverComplete: 'agentSessionEnded',
  handoverFailed: 'handoverFailed',
  handoverTimeout: 'handoverTimeout',
  ticketCreated: 'ticketCreated',
}

/** The same notices for the response to a request for an agent, if none is free. */
const noticeOfOutcome: Readonly<Partial<Record<NonNullable<RequestedHandover['outcome']>, SystemMessageKey>>> = {
  failed: 'handoverFailed',
  ticketCreated: 'ticketCreated',
}

/** Knows whether the AI assistant or a human agent answers, and adds the agent's messages to the conversation. */
export class SupportChatHandoverHandler {
  readonly #state = new BehaviorSubject<ChatHandoverState>('aiActive')
  readonly #agentTypingName = new BehaviorSubject<string | undefined>(undefined)
  #agentName: string | undefined
  #typingTimer: ReturnType<typeof setTimeout> | undefined

  /**
   * `storeId` stores the ID of the current handover (a chat with a human agent). The ID is needed to cancel the
   * handover.
   */
  constructor(
    private readonly conversation: SupportChatConversation,
    private readonly storeId: (id: string | undefined) => void,
  ) {}

  get state(): ObservableValue<ChatHandoverState> {
    return this.#state
  }

  get agentTypingName(): ObservableValue<string | undefined> {
    return this.#agentTypingName
  }

  handle(event: WsChatEventModel): void {
    const { type, agent_name: agentName } = event
    if (type === 'handoverInitiated') {
      this.storeId(event.handover_id)
      this.#state.next('handoverPending')
      this.#addNotice('connectingToAgent', event)
    }
    if (type === 'agentJoined') {
      this.#agentName = agentName
      this.#state.next('agentActive')
      this.#addNotice('agentJoined', event)
    }
    if (type === 'agentMessage') this.#addAgentMessage(event)
    if (type === 'agentTyping') this.#setTyping(agentName)
    const systemKey = noticeOfEnding[type]
    if (systemKey) this.#end(systemKey, event)
  }

  /**
   * Handles the response to a request for an agent. Sets the state to `handoverPending` if one will join, unless that
   * has already happened.
   */
  onRequested({ handover_id: id, outcome = 'agentConnecting' }: RequestedHandover): void {
    if (outcome !== 'agentConnecting') {
      this.#end(noticeOfOutcome[outcome])
      return
    }
    this.storeId(id)
    if (this.#state.value === 'aiActive') this.#state.next('handoverPending')
  }

  /**
   * Sets the state of the handover to an agent, as reported by the chat history on the server. The app's own state
   * may be outdated if the app has missed events.
   */
  setState(state: ChatHandoverState): void {
    if (state !== this.#state.value) this.#state.next(state)
    if (state === 'aiActive') this.reset()
  }

  reset(): void {
    this.#setTyping(undefined)
    this.#agentName = undefined
    this.storeId(undefined)
    if (this.#state.value !== 'aiActive') this.#state.next('aiActive')
  }

  dispose(): void {
    clearTimeout(this.#typingTimer)
  }

  #end(systemKey: SystemMessageKey | undefined, event?: WsChatEventModel): void {
    const isRepeated = this.conversation.messages.value.some(
      message => message.systemKey === systemKey && Date.now() - message.timestampMs < sameNoticeMs,
    )
    if (systemKey && !isRepeated) this.#addNotice(systemKey, event)
    this.reset()
  }

  #addNotice(
    systemKey: SystemMessageKey,
    { content = '', agent_name: agentName }: Partial<WsChatEventModel> = {},
  ): void {
    this.conversation.add({ text: content, sender: 'system', systemKey, agentName })
  }

  #addAgentMessage({ message_id: id, content = '', agent_name: agentName = this.#agentName }: WsChatEventModel): void {
    this.conversation.add({ ...(id && { id }), text: content, sender: 'agent', agentName })
    this.#setTyping(undefined)
  }

  #setTyping(name: string | undefined): void {
    clearTimeout(this.#typingTimer)
    if (name !== this.#agentTypingName.value) this.#agentTypingName.next(name)
    if (name !== undefined) this.#typingTimer = setTimeout(() => this.#agentTypingName.next(undefined), typingMs)
  }
}
