import { BehaviorSubject, skip } from 'rxjs'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import type { Ask } from '../../cloud/operation'
import {
  type ChatHandoverState,
  cancelHandover,
  getConversationHistory,
  initiateHandover,
  submitFeedback,
} from '../../cloud/operations/support_chat'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { AppConfig } from '../../kernel/app_config'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { LifeCycle } from '../../platform/life_cycle'
import { type OpenSocket, type SocketAddress, TextSockets } from '../../platform/text_sockets'
import { WindowTurn } from '../../platform/window_turn'
import { Choices } from '../../storage/choices'
import { SessionUseCase } from '../session/session_use_case'
import { TokenStorageUseCase } from '../session/token_storage_use_case'
import { findChatAddress, type TokenParts } from './chat_address'
import { ChatDelivery } from './chat_delivery'
import { readChatEvent } from './chat_event'
import { ChatLog } from './chat_log'
import type { ChatMessageModel } from './chat_message'
import { ChatProxy } from './chat_proxy'
import { ChatSessionDbProvider, type ChatSessionModel, SupportChatDbProvider, sessionLifetimeMs } from './chat_stores'
import { Conversation } from './conversation'
import { CurrentSession, type CurrentSessionParts } from './current_session'
import { toMessages } from './join_history'
import { chatDraft, hasUnsentMessages } from './left_over_messages'
import { SupportChatApiProvider } from './support_chat_api_provider'
import { SupportChatHandoverHandler } from './support_chat_handover_handler'
import { SupportChatStreamingHandler } from './support_chat_streaming_handler'
import { type ConnectionState, SupportChatWsProvider } from './support_chat_ws_provider'

export type SupportChatErrorType =
  | 'notAuthenticated'
  | 'connectionLost'
  | 'authFailure'
  | 'responseTimeout'
  | 'handoverFailed'
  | 'cancelHandoverFailed'
  | 'openElsewhere'

export interface SupportChatParts extends TokenParts, Omit<CurrentSessionParts, 'lifetimeMs' | 'giveBack'> {
  readonly openSocket: OpenSocket
  readonly ask: Ask
  readonly messages: Pick<SupportChatDbProvider, 'getMessages' | 'save' | 'deleteAll'>
  readonly tokens: Pick<TokenStorageUseCase, 'getStoredUserId' | 'read' | 'getExpiration'>
  readonly online: Value<boolean>
  /** Whether the phone has any network. */
  readonly signal: Value<boolean>
  readonly lifeCycle: Pick<LifeCycle, 'state'>
  readonly choices: Choices
  /** Two windows that both send what waits would send it twice. */
  readonly turn: Pick<WindowTurn, 'take' | 'giveBack'>
  readonly eventLog: ChatLog
  readonly proxy: Pick<ChatProxy, 'applyStored'>
}

const historySilenceMs = 5000
const longAwayMs = 30_000
const doubleTapMs = 500

/**
 * The user's conversation with the support. It is connected while the chat is open, and on until everything that was
 * written there has reached the service and is answered.
 */
export class SupportChatUseCase {
  static readonly provided = inHome(
    get =>
      new SupportChatUseCase({
        openSocket: get(TextSockets).open,
        ask: get(SupportChatApiProvider).send,
        messages: get(SupportChatDbProvider),
        sessions: get(ChatSessionDbProvider),
        tokens: get(TokenStorageUseCase),
        session: get(SessionUseCase),
        online: get(ConnectivityUseCase).online,
        signal: get(ConnectivityUseCase).signal,
        lifeCycle: get(LifeCycle),
        choices: get(Choices),
        turn: new WindowTurn('support chat'),
        proxy: get(ChatProxy),
        eventLog: new ChatLog(() => get(Gatekeeper).isOn('supportChatDebugPanel')),
      }),
  )

  readonly eventLog: ChatLog
  readonly #error = new BehaviorSubject<SupportChatErrorType | undefined>(undefined)
  readonly #opened = new Disposables()
  readonly #conversation: Conversation
  readonly #session: CurrentSession
  readonly #streaming: SupportChatStreamingHandler
  readonly #handover: SupportChatHandoverHandler
  readonly #line: SupportChatWsProvider
  readonly #delivery: ChatDelivery
  #isOpen = false
  #isTokenRefused = false

  constructor(private readonly parts: SupportChatParts) {
    this.eventLog = parts.eventLog
    this.#conversation = new Conversation(parts.messages)
    const lifetimeMs = parts.choices.of(sessionLifetimeMs)
    this.#session = new CurrentSession(this.#conversation, {
      ...parts,
      lifetimeMs,
      giveBack: words => parts.choices.change(chatDraft, draft => `${draft} ${words}`.trim()),
    })
    this.#streaming = new SupportChatStreamingHandler(this.#conversation)
    this.#handover = new SupportChatHandoverHandler(this.#conversation, handoverId =>
      this.#session.keep({ handoverId }),
    )
    this.#line = new SupportChatWsProvider(parts.openSocket, () => this.#findAddress(), {
      onConnected: () => this.#onConnected(),
      onText: text => this.#onText(text),
      onLost: () => this.#delivery.onLost(),
      onError: error => {
        this.#isTokenRefused = error === 'authFailure'
        this.#error.next(error)
      },
    })
    this.#delivery = new ChatDelivery({
      conversation: this.#conversation,
      streaming: this.#streaming,
      line: this.#line,
      handoverState: this.#handover.state,
      write: message => this.#write(message),
      readHistory: () => this.#readHistory(),
      onAnswered: () => this.#session.keep({ lastActivityAtMs: Date.now() }),
      onTimeout: () => this.#error.next('responseTimeout'),
    })
    this.#opened.add(this.#conversation.messages.subscribe(() => this.#noteUnsent()))
    this.#opened.add(this.#delivery.awaited.subscribe(() => this.#closeIfDone()))
    this.#opened.add(parts.online.pipe(skip(1)).subscribe(isOnline => isOnline && this.#onBack()))
    // The socket doesn't notice: what is written now would be lost in it.
    this.#opened.add(parts.signal.subscribe(isUp => !isUp && this.#line.close()))
    let leftAtMs = Date.now()
    this.#opened.add(
      parts.lifeCycle.state.pipe(skip(1)).subscribe(state => {
        if (state !== 'resumed') leftAtMs = Date.now()
        else this.#onResumed(Date.now() - leftAtMs)
      }),
    )
    for (const part of [this.#handover, this.#delivery, this.#line]) this.#opened.add(part)
  }

  /** Oldest first. */
  get messages(): Value<readonly ChatMessageModel[]> {
    return this.#conversation.messages
  }

  get connection(): Value<ConnectionState> {
    return this.#line.state
  }

  get online(): Value<boolean> {
    return this.parts.online
  }

  get error(): Value<SupportChatErrorType | undefined> {
    return this.#error
  }

  /** The questions that the assistant has yet to answer. */
  get awaited(): Value<readonly string[]> {
    return this.#delivery.awaited
  }

  get handoverState(): Value<ChatHandoverState> {
    return this.#handover.state
  }

  get agentTypingName(): Value<string | undefined> {
    return this.#handover.agentTypingName
  }

  get currentSession(): ChatSessionModel | undefined {
    return this.#session.value
  }

  /** The chat is open, here and in no other window. What the phone has kept shows before anything is asked for. */
  async open(): Promise<void> {
    this.#isOpen = true
    this.#error.next(undefined)
    await this.#start()
  }

  /** The chat is closed. What was written there still goes out, and its answer comes in. */
  close(): void {
    this.#isOpen = false
    this.#closeIfDone()
  }

  /** For what was written when the app was last open. */
  async sendLeftOver(): Promise<void> {
    await this.#start('ifFree')
    this.#closeIfDone()
  }

  /** Gives whether it stands in the conversation now, from where it goes out by itself. */
  async sendMessage(text: string): Promise<boolean> {
    if (text.trim() === '' || this.#isSlip(text)) return true
    this.#error.next(undefined)
    if (!(await this.#prepare())) return false
    this.#session.keep({ lastActivityAtMs: Date.now() })
    this.#delivery.send(text)
    this.#connectIfDown()
    return true
  }

  /** The user wants it now. */
  async retry(): Promise<void> {
    this.#error.next(undefined)
    if (!(await this.#prepare())) return
    const canLook = this.#line.state.value === 'connected' && !this.#delivery.isBarred
    if (canLook) await this.#delivery.check('after silence')
    else await this.#line.connectAnew()
  }

  async submitMessageFeedback(messageId: string, isPositive: boolean): Promise<void> {
    const session = await this.#current()
    if (!session) return
    const [rating, word] = isPositive ? [5, 'good'] : [1, 'bad']
    await this.parts.ask(submitFeedback(session.id, messageId, rating, `${messageId} ${word}`))
    this.#conversation.update(messageId, () => ({ feedbackRating: rating }))
  }

  async requestHandover(): Promise<void> {
    this.#error.next(undefined)
    const session = await this.#current()
    if (!session) return
    try {
      this.#handover.noteRequest(await this.parts.ask(initiateHandover(session.id, session.userId)))
    } catch (error) {
      // The service may have called somebody, and only its answer got lost.
      if (AppFailure.from(error).kind !== 'refused') await this.#delivery.check('after silence')
      if (this.#handover.state.value !== 'aiActive') return
      this.#log('Failed to initiate handover', error)
      this.#error.next('handoverFailed')
    }
  }

  async cancelHandover(): Promise<void> {
    this.#error.next(undefined)
    const id = (await this.#current())?.handoverId
    try {
      if (!id) throw new AppFailure('unexpected', 'Nobody knows which hand-over it is')
      await this.parts.ask(cancelHandover(id))
      this.#handover.reset()
    } catch (error) {
      // Somebody may just have come, or nobody is looked for any more.
      await this.#delivery.check('after silence')
      const { value: state } = this.#handover.state
      if (state === 'aiActive' || state === 'agentActive') return
      this.#log('Failed to cancel handover', error)
      this.#error.next('cancelHandoverFailed')
    }
  }

  loadHistory(): Promise<void> {
    return this.#delivery.check('after silence')
  }

  /** Ends the conversation and begins a new one. */
  async startNewSession(): Promise<void> {
    this.#line.close()
    this.#delivery.reset()
    this.#conversation.remove(() => true)
    this.#handover.reset()
    await this.#session.forget()
    this.#error.next(undefined)
    await this.#start()
  }

  dispose(): void {
    this.#opened.dispose()
    this.parts.turn.giveBack()
  }

  async #start(how?: 'ifFree'): Promise<void> {
    if (await this.#prepare(how)) this.#connectIfDown()
  }

  /** Comes back from another window with whatever the user taps. */
  async #current(): Promise<ChatSessionModel | undefined> {
    if (!this.#session.value) await this.#start()
    return this.#session.value
  }

  /** What was said there since is found in the phone's store. */
  #onTakenAway(): void {
    this.#line.close()
    this.#delivery.reset()
    this.#session.leave()
    this.#error.next('openElsewhere')
  }

  /** Many people tap everything twice. */
  #isSlip(text: string): boolean {
    const last = this.messages.value.findLast(({ sender }) => sender === 'user')
    return last?.text === text && Date.now() - last.timestampMs < doubleTapMs
  }

  #connectIfDown(): void {
    // Without a signal it waits for one.
    const isDown = this.#line.state.value === 'off' || this.#line.state.value === 'pausing'
    if (isDown && this.parts.online.value) void this.#line.connect()
  }

  #closeIfDone(): void {
    // What an answer offers to tap isn't in the history.
    if (!this.#isOpen && !this.#delivery.hasUnsent && !this.#delivery.isAnswerDue) this.#line.close()
  }

  /** Gives whether there is a session, and this window's to go on with. */
  async #prepare(how: 'now' | 'ifFree' = 'now'): Promise<boolean> {
    if (!(await this.parts.turn.take(how, () => this.#onTakenAway()))) return false
    try {
      await this.#session.ensure()
      return true
    } catch (error) {
      this.#log('Failed to initialize chat', error)
      this.#error.next('notAuthenticated')
      return false
    }
  }

  #noteUnsent(): void {
    if (!this.#session.value) return
    const { choices } = this.parts
    const hasUnsent = this.#delivery.hasUnsent
    if (hasUnsent !== choices.of(hasUnsentMessages).value) choices.set(hasUnsentMessages, hasUnsent)
    this.#closeIfDone()
  }

  #onConnected(): void {
    this.#session.isRestored = true
    this.#isTokenRefused = false
    if (this.#error.value === 'connectionLost' || this.#error.value === 'authFailure') this.#error.next(undefined)
    this.#delivery.onConnected()
  }

  #onBack(): void {
    if (!this.#session.value || (!this.#isOpen && !this.#delivery.hasUnsent)) return
    this.#error.next(undefined)
    if (this.#line.state.value === 'connected') void this.#delivery.check('after silence')
    else void this.#line.connectAnew()
  }

  /** Phones cut the lines of apps that nobody looks at, and don't tell. */
  #onResumed(awayMs: number): void {
    if (!this.#isOpen || !this.#session.value || !this.parts.online.value) return
    if (this.#line.state.value === 'connected' && awayMs < longAwayMs) return
    this.#error.next(undefined)
    void this.#line.connectAnew()
  }

  #onText(text: string): void {
    const event = readChatEvent(text)
    if (!event) {
      this.#log('Error parsing WS event')
      return
    }
    this.eventLog.noteReceived(event, text)
    if (event.type === 'unknown') this.#log('Unknown WebSocket event type received')
    if (event.type === 'auth') {
      this.#log(`WS auth confirmed: userId=${event.user_id}, method=WsChatAuthMethod.${event.auth_method}`)
    }
    if (event.type === 'greeting' && event.content) this.#conversation.add({ text: event.content, sender: 'support' })
    if (event.type === 'info' && event.content) this.#conversation.add({ text: event.content, sender: 'system' })
    // The answer that was begun is gone, and the user shall know.
    if (event.type === 'error') this.#error.next('responseTimeout')
    this.#streaming.handle(event)
    this.#handover.handle(event)
    this.#delivery.onEvent(event)
  }

  #write({ text }: ChatMessageModel): void {
    const { value: session, email } = this.#session
    if (!session) return
    const { id, userId } = session
    const misc = { app_version: AppConfig.version, platform: 'android' }
    this.#line.send({ session_id: id, user_id: userId, message: text, email, misc })
    this.eventLog.noteSent(id, userId, text)
  }

  async #readHistory(): Promise<readonly ChatMessageModel[] | undefined> {
    const session = this.#session.value
    if (!session) return undefined
    const { id: sessionId, userId } = session
    const { value: formerState } = this.#handover.state
    try {
      const history = await this.parts.ask(getConversationHistory(sessionId, historySilenceMs))
      // What has come over the line meanwhile is newer.
      if (this.#handover.state.value === formerState) this.#handover.follow(history.summary.current_state)
      return toMessages(history, { sessionId, userId })
    } catch (error) {
      const { kind, status } = AppFailure.from(error)
      if (status === 404) return []
      if (kind === 'unreachable' || kind === 'timedOut' || kind === 'cancelled') throw error
      this.#log('Server history unavailable', error)
      return undefined
    }
  }

  async #findAddress(): Promise<SocketAddress> {
    await this.parts.proxy.applyStored()
    const { isRestored } = this.#session
    return findChatAddress(this.parts, { isRestored, isTokenRefused: this.#isTokenRefused })
  }

  #log(what: string, error?: unknown): void {
    AppLogger.i(`[SupportChat/SupportChatUseCase] ${what}${error === undefined ? '' : `: ${error}`}`)
  }
}
