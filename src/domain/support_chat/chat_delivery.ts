import { BehaviorSubject } from 'rxjs'
import type { ChatHandoverState } from '../../cloud/operations/support_chat'
import { AppFailure } from '../../kernel/failure'
import type { Value } from '../../kernel/state'
import type { WsChatEventModel, WsChatEventType } from './chat_event'
import type { ChatMessageModel, Delivery } from './chat_message'
import type { Conversation } from './conversation'
import { joinHistory } from './join_history'
import type { SupportChatStreamingHandler } from './support_chat_streaming_handler'
import type { SupportChatWsProvider } from './support_chat_ws_provider'

interface DeliveryParts {
  readonly conversation: Conversation
  readonly streaming: SupportChatStreamingHandler
  readonly line: Pick<SupportChatWsProvider, 'state' | 'connect'>
  readonly handoverState: Value<ChatHandoverState>
  readonly write: (message: ChatMessageModel) => void
  /** All that the service has of the session. Nothing when it can't say; fails when it isn't heard. */
  readonly readHistory: () => Promise<readonly ChatMessageModel[] | undefined>
  readonly onAnswered: () => void
  readonly onTimeout: () => void
}

/** After so long without a word the line may be dead without having been cut. */
const silenceMs = 8000
/** People take longer to write. */
const personsSilenceMs = 20_000
/** Between two looks for an answer that is written on while nobody listens. */
const owedPauseMs = 2000
const answerLimitMs = 30_000
const owedLimitMs = 120_000
/** What has just been sent may still be on its way to the service. */
const underWayMs = 4000
/** What a greeting offers comes right behind it. Anything later answers a question. */
const greetingMs = 500
/** One may be the line's fault. */
const refusalsThatBar = 2

/**
 * After these events the agent has most likely read the user's messages. Checking at once keeps "Log out" from warning
 * about unsent messages.
 */
const agentHasRead: ReadonlySet<WsChatEventType> = new Set<WsChatEventType>([
  'agentMessage',
  'handoverComplete',
  'handoverTimeout',
  'handoverFailed',
  'ticketCreated',
])

const isAnswer = ({ sender, isStreaming }: ChatMessageModel) => sender === 'support' && !isStreaming
/** Once a person has come, or answered, the assistant owes nothing of what was asked before. */
const endsQuestions = (message: ChatMessageModel) =>
  isAnswer(message) ||
  message.sender === 'agent' ||
  (message.sender === 'system' && message.systemKey !== 'connectingToAgent')

/**
 * Brings each of the user's messages to the support service once, and sees to it that its answer comes, whatever the line
 * does: after each connection, and when it has been silent for too long, the service says what it has.
 */
export class ChatDelivery {
  readonly #awaited = new BehaviorSubject<readonly string[]>([])
  readonly #sentAtMs = new Map<string, number>()
  /** Asked over a line that has broken since: their answers don't come in over the new one. */
  #owed: readonly string[] = []
  #greetedAtMs = 0
  #isGreeting = false
  #frames = 0
  #checks = 0
  /** How often the history couldn't be reached over a line that works. Once it was heard that says nothing any more. */
  #refusals = 0
  #timer: ReturnType<typeof setTimeout> | undefined
  #patience: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly parts: DeliveryParts) {}

  /** The questions that the assistant has yet to answer. */
  get awaited(): Value<readonly string[]> {
    return this.#awaited
  }

  get hasUnsent(): boolean {
    return this.#messages.some(({ delivery }) => delivery)
  }

  get isAnswerDue(): boolean {
    return this.#awaited.value.length > 0 || this.parts.streaming.liveId !== undefined || this.#isBrokenOff
  }

  /** A browser may refuse to ask for the history at all. Then its silence doesn't mean that the line is dead. */
  get isBarred(): boolean {
    return this.#refusals >= refusalsThatBar
  }

  send(text: string): void {
    this.parts.conversation.add({ text, sender: 'user', delivery: 'waits' })
    this.#deliver()
  }

  onConnected(): void {
    this.#waitForAnswer()
    void this.check('after connecting')
    this.#deliver()
  }

  onLost(): void {
    this.#stop()
    this.#owed = this.#awaited.value
    this.#isGreeting = false
    this.parts.streaming.breakOff()
    this.#mark('sent', 'mayBeLost')
  }

  onEvent({ type }: WsChatEventModel): void {
    this.#frames++
    if (type === 'greeting') this.#greetedAtMs = Date.now()
    if (type === 'start') {
      this.#isGreeting = Date.now() - this.#greetedAtMs < greetingMs
      this.#greetedAtMs = 0
    }
    if (type === 'end' || type === 'error') {
      // That answers nobody.
      if (!this.#isGreeting) this.#noteAnswer()
      this.#isGreeting = false
    }
    if (type === 'agentJoined') this.#awaited.next([])
    this.#waitForAnswer()
    if (agentHasRead.has(type) && this.hasUnsent) void this.check('after an answer')
    else this.#watch()
  }

  /** Asks what the service has, and joins it with what is shown. A line that should have brought it is dead. */
  async check(when: 'after connecting' | 'after silence' | 'after an answer'): Promise<void> {
    clearTimeout(this.#timer)
    const check = ++this.#checks
    const frames = this.#frames
    const wasOwed = this.#isOwed
    const isOld = ({ id }: ChatMessageModel) => Date.now() - (this.#sentAtMs.get(id) ?? 0) > underWayMs
    const longSent = new Set(this.#messages.filter(each => each.delivery === 'sent' && isOld(each)).map(({ id }) => id))
    const answer = await this.parts.readHistory().catch(AppFailure.from)
    if (check !== this.#checks) return
    const isSilent = frames === this.#frames
    if (!(answer instanceof AppFailure)) this.#refusals = Number.NEGATIVE_INFINITY
    else if (answer.kind === 'unreachable') this.#refusals++
    if (answer instanceof AppFailure && !this.isBarred) {
      if (isSilent) void this.parts.line.connect()
      else this.#watch()
      return
    }
    const told = answer instanceof AppFailure ? undefined : answer
    const hasNews = told !== undefined && this.#join(told)
    const isLost =
      told !== undefined && this.#messages.some(({ id, delivery }) => delivery === 'sent' && longSent.has(id))
    if (isSilent && when === 'after silence' && (isLost || (hasNews && !wasOwed))) {
      void this.parts.line.connect()
      return
    }
    if (!this.#isAssistant) this.#awaited.next([])
    this.#mark('mayBeLost', 'waits')
    this.#deliver()
    this.#watch()
  }

  /** For a session that begins anew. */
  reset(): void {
    this.#stop()
    this.#awaited.next([])
    this.#owed = []
  }

  dispose(): void {
    this.#stop()
  }

  get #messages(): readonly ChatMessageModel[] {
    return this.parts.conversation.messages.value
  }

  get #isAssistant(): boolean {
    return this.parts.handoverState.value === 'aiActive'
  }

  get #isBrokenOff(): boolean {
    return this.#messages.some(({ id, isStreaming }) => isStreaming && id !== this.parts.streaming.liveId)
  }

  get #isOwed(): boolean {
    const isUnsure = this.#messages.some(({ delivery }) => delivery === 'mayBeLost')
    return isUnsure || this.#isBrokenOff || this.#awaited.value.some(id => this.#owed.includes(id))
  }

  /** In their order: nothing goes out before it is known what has become of the earlier ones. */
  #deliver(): void {
    if (this.parts.line.state.value !== 'connected') return
    if (this.#messages.some(({ delivery }) => delivery === 'mayBeLost')) return
    const waiting = this.#messages.filter(({ delivery }) => delivery === 'waits')
    if (waiting.length === 0) return
    for (const message of waiting) {
      this.parts.write(message)
      this.#sentAtMs.set(message.id, Date.now())
    }
    this.#mark('waits', 'sent')
    const ids = waiting.map(({ id }) => id)
    this.#owed = this.#owed.filter(id => !ids.includes(id))
    if (this.#isAssistant) this.#awaited.next([...this.#awaited.value.filter(id => !ids.includes(id)), ...ids])
    this.#waitForAnswer()
    this.#watch()
  }

  #mark(from: Delivery, to: Delivery): void {
    if (!this.#messages.some(({ delivery }) => delivery === from)) return
    this.parts.conversation.change(messages =>
      messages.map(message => (message.delivery === from ? { ...message, delivery: to } : message)),
    )
  }

  #noteAnswer(): void {
    const [answered, ...others] = this.#awaited.value
    if (answered === undefined) return
    this.parts.conversation.update(answered, () => ({ delivery: undefined }))
    this.#awaited.next(others)
    this.parts.onAnswered()
  }

  /** Says whether the service had something to tell that nobody had heard of. */
  #join(told: readonly ChatMessageModel[]): boolean {
    const { conversation, streaming } = this.parts
    const answers = new Set(this.#messages.filter(isAnswer).map(({ id }) => id))
    const known = new Set(this.#messages.map(({ id }) => id))
    const unsure = this.#messages.filter(({ delivery }) => delivery === 'mayBeLost').map(({ id }) => id)
    conversation.change(shown => joinHistory(shown, told, { liveId: streaming.liveId, nowMs: Date.now() }))
    const asked = this.#messages.findIndex(({ id }) => id === this.#awaited.value[0])
    const since = asked < 0 ? [] : this.#messages.slice(asked + 1)
    const newAnswers = since.filter(message => isAnswer(message) && !answers.has(message.id)).length
    if (newAnswers > 0) this.#awaited.next(this.#awaited.value.slice(newAnswers))
    this.#expectAnswersTo(unsure)
    return newAnswers > 0 || this.#messages.some(({ id }) => !known.has(id))
  }

  /** The app may have been closed in the middle of an answer, which is still being written. */
  #expectAnswersTo(ids: readonly string[]): void {
    const afterLastAnswer = this.#messages.slice(this.#messages.findLastIndex(endsQuestions) + 1)
    const isOpen = ({ id, delivery, timestampMs }: ChatMessageModel) =>
      ids.includes(id) && !delivery && !this.#awaited.value.includes(id) && Date.now() - timestampMs < owedLimitMs
    const open = afterLastAnswer.filter(isOpen).map(({ id }) => id)
    if (open.length === 0) return
    this.#owed = [...this.#owed, ...open]
    this.#awaited.next([...this.#awaited.value, ...open])
    this.#waitForAnswer()
  }

  /** Looks after the line as long as something has to come. */
  #watch(): void {
    clearTimeout(this.#timer)
    const pauseMs = this.#pauseMs
    if (this.parts.line.state.value !== 'connected' || !pauseMs) return
    this.#timer = setTimeout(() => void this.check('after silence'), pauseMs)
  }

  get #pauseMs(): number | undefined {
    if (this.#isOwed) return owedPauseMs
    if (this.#awaited.value.length > 0 || this.parts.streaming.liveId) return silenceMs
    if (this.#isAssistant) return this.hasUnsent ? silenceMs : undefined
    return this.hasUnsent ? silenceMs : personsSilenceMs
  }

  #waitForAnswer(): void {
    clearTimeout(this.#patience)
    if (!this.isAnswerDue) return
    this.#patience = setTimeout(() => this.#giveUp(), this.#isOwed ? owedLimitMs : answerLimitMs)
  }

  #giveUp(): void {
    // The history may have brought it meanwhile.
    if (!this.isAnswerDue) return
    this.parts.streaming.drop()
    this.#awaited.next([])
    this.#watch()
    this.parts.onTimeout()
  }

  #stop(): void {
    this.#checks++
    clearTimeout(this.#timer)
    clearTimeout(this.#patience)
  }
}
