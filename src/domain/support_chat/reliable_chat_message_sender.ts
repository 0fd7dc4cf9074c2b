import { BehaviorSubject } from 'rxjs'
import type { ChatHandoverState } from '../../cloud/api_calls/support_chat'
import { AppFailure } from '../../kernel/failure'
import type { ObservableValue } from '../../kernel/state'
import type { WsChatEventModel, WsChatEventType } from './chat_event'
import type { ChatMessageModel, MessageDeliveryStatus } from './chat_message'
import { mergeServerHistoryIntoChat } from './merge_history'
import type { SupportChatConversation } from './support_chat_conversation'
import type { SupportChatStreamingHandler } from './support_chat_streaming_handler'
import type { SupportChatWsProvider } from './support_chat_ws_provider'

interface DeliveryDependencies {
  readonly conversation: SupportChatConversation
  readonly streaming: SupportChatStreamingHandler
  readonly connection: Pick<SupportChatWsProvider, 'state' | 'connect'>
  readonly handoverState: ObservableValue<ChatHandoverState>
  readonly send: (message: ChatMessageModel) => void
  /** Loads the session's messages. Undefined if the service responds with an error; rejects if it can't be reached. */
  readonly readHistory: () => Promise<readonly ChatMessageModel[] | undefined>
  readonly onAnswered: () => void
  readonly onTimeout: () => void
}

/**
 * If the user waits for an answer and nothing arrives for this long, the app loads the chat's history. The connection
 * may be dead, and the history may already contain the answer.
 */
const checkAfterMs = 8000
/** Used instead of `checkAfterMs` while the user chats with a human agent, since people take longer to answer. */
const agentCheckAfterMs = 20_000
/** How often to load the chat's history if an answer may appear only there, not over the WebSocket. */
const historyPollMs = 2000
const answerTimeoutMs = 30_000
const historyAnswerTimeoutMs = 120_000
/** A sent message only counts as lost if the history doesn't contain it after this time. */
const deliveryTimeMs = 4000
/**
 * An answer that starts within this time after a greeting is part of the greeting. Later answers respond to a question
 * of the user.
 */
const greetingAnswerMs = 500
/**
 * After this many failed requests, the app assumes that the browser blocks requests for the history. A single failure
 * may be caused by a bad connection.
 */
const blockedAfterFailures = 2

/**
 * After these events the agent has most likely read the user's messages, so the history is checked at once to mark them
 * as delivered. Otherwise "Log out" would still warn about unsent messages.
 */
const agentHasRead: ReadonlySet<WsChatEventType> = new Set<WsChatEventType>([
  'agentMessage',
  'handoverComplete',
  'handoverTimeout',
  'handoverFailed',
  'ticketCreated',
])

const isAnswer = ({ sender, isStreaming }: ChatMessageModel) => sender === 'support' && !isStreaming
/** Whether the assistant no longer answers questions that were asked before this message. */
const endsQuestions = (message: ChatMessageModel) =>
  isAnswer(message) ||
  message.sender === 'agent' ||
  (message.sender === 'system' && message.systemKey !== 'connectingToAgent')

/**
 * Makes sure that the user's messages and the answers to them arrive even if the connection breaks. For this purpose,
 * the service's history is merged into the conversation.
 */
export class ReliableChatMessageSender {
  readonly #awaited = new BehaviorSubject<readonly string[]>([])
  readonly #sentAtMs = new Map<string, number>()
  /**
   * Questions that were sent over an earlier connection. Their answers don't arrive over the new one, only in the
   * history.
   */
  #answeredInHistory: readonly string[] = []
  /** Whether the messages may include questions from before a restart, whose answers are still being written. */
  #mayContinueConversation = true
  #greetedAtMs = 0
  #isGreeting = false
  #eventCount = 0
  #checkCount = 0
  /**
   * Number of failed requests for the chat history. After several failures, the app assumes that the browser blocks
   * these requests. A successful request proves the opposite, so it sets the number to minus infinity.
   */
  #historyFailures = 0
  #checkTimer: ReturnType<typeof setTimeout> | undefined
  #answerTimer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly services: DeliveryDependencies) {}

  get unansweredQuestions(): ObservableValue<readonly string[]> {
    return this.#awaited
  }

  get hasUnsent(): boolean {
    return this.#messages.some(({ delivery }) => delivery)
  }

  get isAnswerDue(): boolean {
    return this.#awaited.value.length > 0 || this.services.streaming.liveId !== undefined || this.#hasIncompleteAnswer
  }

  /**
   * Whether the browser seems to block requests for the history. If so, a failed request doesn't mean that the
   * connection is dead.
   */
  get isHistoryBlocked(): boolean {
    return this.#historyFailures >= blockedAfterFailures
  }

  send(text: string): void {
    this.services.conversation.add({ text, sender: 'user', delivery: 'waits' })
    this.#deliver()
  }

  onConnected(): void {
    this.#restartAnswerTimer()
    void this.check('after connecting')
    this.#deliver()
  }

  onLost(): void {
    this.#stopTimers()
    this.#answeredInHistory = this.#awaited.value
    this.#isGreeting = false
    this.services.streaming.onConnectionLost()
    this.#changeDelivery('sent', 'mayBeLost')
  }

  onEvent({ type }: WsChatEventModel): void {
    this.#eventCount++
    if (type === 'greeting') this.#greetedAtMs = Date.now()
    if (type === 'start') {
      this.#isGreeting = Date.now() - this.#greetedAtMs < greetingAnswerMs
      this.#greetedAtMs = 0
    }
    if (type === 'end' || type === 'error') {
      // The end of an answer completes an open question, unless the answer was only a greeting.
      if (!this.#isGreeting) this.#completeOldestQuestion()
      this.#isGreeting = false
    }
    if (type === 'agentJoined') this.#awaited.next([])
    this.#restartAnswerTimer()
    if (agentHasRead.has(type) && this.hasUnsent) void this.check('after an answer')
    else this.#scheduleCheck()
  }

  /**
   * Merges the history into the conversation. Reconnects if the connection seems to be dead, for example if it has
   * missed messages.
   */
  async check(when: 'after connecting' | 'after silence' | 'after an answer'): Promise<void> {
    clearTimeout(this.#checkTimer)
    const checkNumber = ++this.#checkCount
    const eventCount = this.#eventCount
    const neededHistory = this.#needsHistory
    const isOld = ({ id }: ChatMessageModel) => Date.now() - (this.#sentAtMs.get(id) ?? 0) > deliveryTimeMs
    const overdue = new Set(this.#messages.filter(each => each.delivery === 'sent' && isOld(each)).map(({ id }) => id))
    const result = await this.services.readHistory().catch(AppFailure.from)
    if (checkNumber !== this.#checkCount) return
    const isNothingReceived = eventCount === this.#eventCount
    if (!(result instanceof AppFailure)) this.#historyFailures = Number.NEGATIVE_INFINITY
    else if (result.kind === 'unreachable') this.#historyFailures++
    if (result instanceof AppFailure && !this.isHistoryBlocked) {
      if (isNothingReceived) void this.services.connection.connect()
      else this.#scheduleCheck()
      return
    }
    const history = result instanceof AppFailure ? undefined : result
    const hasNewMessages = history !== undefined && this.#mergeHistory(history)
    const isLost =
      history !== undefined && this.#messages.some(({ id, delivery }) => delivery === 'sent' && overdue.has(id))
    // The history already contains the answer whose end the app is still waiting for.
    const hasMissedEnd = history?.some(({ id }) => id === this.services.streaming.liveId)
    const hasMissedSomething = isLost || hasMissedEnd || (hasNewMessages && !neededHistory)
    if (isNothingReceived && when === 'after silence' && hasMissedSomething) {
      void this.services.connection.connect()
      return
    }
    if (!this.#isAssistant) this.#awaited.next([])
    this.#changeDelivery('mayBeLost', 'waits')
    this.#deliver()
    this.#scheduleCheck()
  }

  /** Stops waiting for answers to earlier questions. Call this when the session changes. */
  reset(): void {
    this.#stopTimers()
    this.#awaited.next([])
    this.#answeredInHistory = []
    this.#mayContinueConversation = true
  }

  dispose(): void {
    this.#stopTimers()
  }

  get #messages(): readonly ChatMessageModel[] {
    return this.services.conversation.messages.value
  }

  get #isAssistant(): boolean {
    return this.services.handoverState.value === 'aiActive'
  }

  get #hasIncompleteAnswer(): boolean {
    return this.#messages.some(({ id, isStreaming }) => isStreaming && id !== this.services.streaming.liveId)
  }

  get #needsHistory(): boolean {
    const mayHaveLostMessage = this.#messages.some(({ delivery }) => delivery === 'mayBeLost')
    return (
      mayHaveLostMessage ||
      this.#hasIncompleteAnswer ||
      this.#awaited.value.some(id => this.#answeredInHistory.includes(id))
    )
  }

  /** Sends the waiting messages in order, once it's clear whether earlier messages were lost. */
  #deliver(): void {
    if (this.services.connection.state.value !== 'connected') return
    if (this.#messages.some(({ delivery }) => delivery === 'mayBeLost')) return
    const waiting = this.#messages.filter(({ delivery }) => delivery === 'waits')
    if (waiting.length === 0) return
    for (const message of waiting) {
      this.services.send(message)
      this.#sentAtMs.set(message.id, Date.now())
    }
    this.#changeDelivery('waits', 'sent')
    const ids = waiting.map(({ id }) => id)
    this.#answeredInHistory = this.#answeredInHistory.filter(id => !ids.includes(id))
    if (this.#isAssistant) this.#awaited.next([...this.#awaited.value.filter(id => !ids.includes(id)), ...ids])
    this.#restartAnswerTimer()
    this.#scheduleCheck()
  }

  #changeDelivery(from: MessageDeliveryStatus, to: MessageDeliveryStatus): void {
    if (!this.#messages.some(({ delivery }) => delivery === from)) return
    this.services.conversation.change(messages =>
      messages.map(message => (message.delivery === from ? { ...message, delivery: to } : message)),
    )
  }

  /** Completes the oldest question that was sent over the current connection, if there is one. */
  #completeOldestQuestion(): void {
    const questions = this.#awaited.value
    const answered = questions.find(id => !this.#answeredInHistory.includes(id)) ?? questions[0]
    if (answered === undefined) return
    this.services.conversation.update(answered, () => ({ delivery: undefined }))
    this.#awaited.next(questions.filter(id => id !== answered))
    this.services.onAnswered()
  }

  /** Merges the history into the conversation. Returns whether it contained anything new. */
  #mergeHistory(history: readonly ChatMessageModel[]): boolean {
    const { conversation, streaming } = this.services
    const previousAnswers = new Set(this.#messages.filter(isAnswer).map(({ id }) => id))
    const previousIds = new Set(this.#messages.map(({ id }) => id))
    const mayBeUnanswered = this.#messages
      .filter(
        ({ sender, delivery }) => delivery === 'mayBeLost' || (this.#mayContinueConversation && sender === 'user'),
      )
      .map(({ id }) => id)
    this.#mayContinueConversation = false
    conversation.change(shown =>
      mergeServerHistoryIntoChat(shown, history, { liveId: streaming.liveId, nowMs: Date.now() }),
    )
    const questionIndex = this.#messages.findIndex(({ id }) => id === this.#awaited.value[0])
    const messagesSince = questionIndex < 0 ? [] : this.#messages.slice(questionIndex + 1)
    const newAnswers = messagesSince.filter(message => isAnswer(message) && !previousAnswers.has(message.id)).length
    if (newAnswers > 0) this.#awaited.next(this.#awaited.value.slice(newAnswers))
    this.#awaitAnswersTo(mayBeUnanswered)
    return newAnswers > 0 || this.#messages.some(({ id }) => !previousIds.has(id))
  }

  /**
   * Waits for answers to questions that were sent before a restart or a lost connection. The service may still be
   * writing these answers.
   */
  #awaitAnswersTo(ids: readonly string[]): void {
    const afterLastAnswer = this.#messages.slice(this.#messages.findLastIndex(endsQuestions) + 1)
    const isUnanswered = ({ id, delivery, timestampMs }: ChatMessageModel) =>
      ids.includes(id) &&
      !delivery &&
      !this.#awaited.value.includes(id) &&
      Date.now() - timestampMs < historyAnswerTimeoutMs
    const unanswered = afterLastAnswer.filter(isUnanswered).map(({ id }) => id)
    if (unanswered.length === 0) return
    this.#answeredInHistory = [...this.#answeredInHistory, ...unanswered]
    this.#awaited.next([...this.#awaited.value, ...unanswered])
    this.#restartAnswerTimer()
  }

  /**
   * If messages are expected, schedules the next request for the chat's history. The history may contain messages
   * that the app hasn't received.
   */
  #scheduleCheck(): void {
    clearTimeout(this.#checkTimer)
    const delayMs = this.#checkDelayMs
    if (this.services.connection.state.value !== 'connected' || !delayMs) return
    this.#checkTimer = setTimeout(() => void this.check('after silence'), delayMs)
  }

  get #checkDelayMs(): number | undefined {
    if (this.#needsHistory) return historyPollMs
    if (this.#awaited.value.length > 0 || this.services.streaming.liveId) return checkAfterMs
    if (this.#isAssistant) return this.hasUnsent ? checkAfterMs : undefined
    return this.hasUnsent ? checkAfterMs : agentCheckAfterMs
  }

  #restartAnswerTimer(): void {
    clearTimeout(this.#answerTimer)
    if (!this.isAnswerDue) return
    this.#answerTimer = setTimeout(
      () => this.#onAnswerTimeout(),
      this.#needsHistory ? historyAnswerTimeoutMs : answerTimeoutMs,
    )
  }

  #onAnswerTimeout(): void {
    // Ignore the timeout if the answer has arrived with the history instead of over the socket.
    if (!this.isAnswerDue) return
    this.services.streaming.removeIncomplete()
    this.#awaited.next([])
    this.#scheduleCheck()
    this.services.onTimeout()
  }

  #stopTimers(): void {
    this.#checkCount++
    clearTimeout(this.#checkTimer)
    clearTimeout(this.#answerTimer)
  }
}
