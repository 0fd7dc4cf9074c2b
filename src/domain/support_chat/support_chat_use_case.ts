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
import { settings } from '../../kernel/settings'
import type { Value } from '../../kernel/state'
import { LifeCycle } from '../../platform/life_cycle'
import { type OpenSocket, type SocketAddress, TextSockets } from '../../platform/text_sockets'
import { Choices } from '../../storage/choices'
import { SessionUseCase } from '../session/session_use_case'
import { TokenStorageUseCase } from '../session/token_storage_use_case'
import { ChatDelivery } from './chat_delivery'
import { readChatEvent } from './chat_event'
import { receivedEntry, sentEntry, type WsEventLogEntry } from './chat_log'
import { type ChatMessageModel, newId } from './chat_message'
import { ChatSessionDbProvider, type ChatSessionModel, SupportChatDbProvider, sessionLifetimeMs } from './chat_stores'
import { Conversation } from './conversation'
import { toMessages } from './join_history'
import { hasUnsentMessages } from './left_over_messages'
import { SupportChatApiProvider } from './support_chat_api_provider'
import { SupportChatHandoverHandler } from './support_chat_handover_handler'
import { SupportChatStreamingHandler } from './support_chat_streaming_handler'
import { type ConnectionState, SupportChatWsProvider } from './support_chat_ws_provider'

export type SupportChatErrorType =
  'notAuthenticated' | 'connectionLost' | 'authFailure' | 'responseTimeout' | 'handoverFailed' | 'cancelHandoverFailed'

export interface SupportChatParts {
  readonly openSocket: OpenSocket
  readonly ask: Ask
  readonly messages: Pick<SupportChatDbProvider, 'getMessages' | 'save' | 'deleteAll'>
  readonly sessions: Pick<ChatSessionDbProvider, 'getAll' | 'save' | 'delete'>
  readonly tokens: Pick<TokenStorageUseCase, 'getStoredUserId' | 'read' | 'getExpiration'>
  readonly session: Pick<SessionUseCase, 'accessToken' | 'renew'>
  readonly online: Value<boolean>
  /** Whether the phone has any network. */
  readonly signal: Value<boolean>
  readonly lifeCycle: Pick<LifeCycle, 'state'>
  readonly choices: Choices
  readonly isLogging: () => boolean
}

const historySilenceMs = 5000
const tokenIsOldMs = 60_000
const longAwayMs = 30_000
const doubleTapMs = 500

/**
 * The user's conversation with the support. It is connected while the chat is open, and on until everything that was
 * written there has reached the service.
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
        isLogging: () => get(Gatekeeper).isOn('supportChatDebugPanel'),
      }),
  )

  readonly #error = new BehaviorSubject<SupportChatErrorType | undefined>(undefined)
  readonly #isReady = new BehaviorSubject(false)
  readonly #eventLog = new BehaviorSubject<readonly WsEventLogEntry[]>([])
  readonly #opened = new Disposables()
  readonly #conversation: Conversation
  readonly #streaming: SupportChatStreamingHandler
  readonly #handover: SupportChatHandoverHandler
  readonly #line: SupportChatWsProvider
  readonly #delivery: ChatDelivery
  #session: ChatSessionModel | undefined
  #email = ''
  #preparing: Promise<void> | undefined
  #isOpen = false
  /** An earlier line has opened this session at the service. */
  #isRestored = false
  #isTokenRefused = false

  constructor(private readonly parts: SupportChatParts) {
    this.#conversation = new Conversation(parts.messages)
    this.#streaming = new SupportChatStreamingHandler(this.#conversation)
    this.#handover = new SupportChatHandoverHandler(this.#conversation, handoverId => this.#keep({ handoverId }))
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
      onAnswered: () => this.#keep({ lastActivityAtMs: Date.now() }),
      onTimeout: () => this.#error.next('responseTimeout'),
    })
    this.#opened.add(this.#conversation.messages.subscribe(() => this.#noteUnsent()))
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

  /** Whether what the phone has kept of the conversation is there. */
  get isReady(): Value<boolean> {
    return this.#isReady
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

  /** Only written while the debug panel is offered. */
  get eventLog(): Value<readonly WsEventLogEntry[]> {
    return this.#eventLog
  }

  get currentSession(): ChatSessionModel | undefined {
    return this.#session
  }

  /** The chat is open. What the phone has kept shows before anything is asked for. */
  async open(): Promise<void> {
    this.#isOpen = true
    this.#error.next(undefined)
    await this.#start()
  }

  /** The chat is closed. What was written there still goes out. */
  close(): void {
    this.#isOpen = false
    this.#closeIfDone()
  }

  /** For what was written when the app was last open. */
  async sendLeftOver(): Promise<void> {
    await this.#start()
    this.#closeIfDone()
  }

  async sendMessage(text: string): Promise<void> {
    if (text.trim() === '' || this.#isSlip(text)) return
    this.#error.next(undefined)
    if (!(await this.#prepare())) return
    this.#keep({ lastActivityAtMs: Date.now() })
    this.#delivery.send(text)
    this.#connectIfDown()
  }

  /** The user wants it now. */
  async retry(): Promise<void> {
    this.#error.next(undefined)
    if (!(await this.#prepare())) return
    if (this.#line.state.value === 'connected') await this.#delivery.check('after silence')
    else await this.#line.connectAnew()
  }

  async submitMessageFeedback(messageId: string, isPositive: boolean): Promise<void> {
    if (!this.#session) return
    const [rating, word] = isPositive ? [5, 'good'] : [1, 'bad']
    await this.parts.ask(submitFeedback(this.#session.id, messageId, rating, `${messageId} ${word}`))
    this.#conversation.update(messageId, () => ({ feedbackRating: rating }))
  }

  async requestHandover(): Promise<void> {
    if (!this.#session) return
    this.#error.next(undefined)
    try {
      this.#handover.noteRequest(await this.parts.ask(initiateHandover(this.#session.id, this.#session.userId)))
    } catch (error) {
      // The service may have called somebody, and only its answer got lost.
      if (AppFailure.from(error).kind !== 'refused') await this.#delivery.check('after silence')
      if (this.#handover.state.value !== 'aiActive') return
      this.#log('Failed to initiate handover', error)
      this.#error.next('handoverFailed')
    }
  }

  async cancelHandover(): Promise<void> {
    const id = this.#session?.handoverId
    this.#error.next(undefined)
    try {
      if (!id) throw new AppFailure('unexpected', 'Nobody knows which hand-over it is')
      await this.parts.ask(cancelHandover(id))
      this.#handover.reset()
    } catch (error) {
      this.#log('Failed to cancel handover', error)
      this.#error.next('cancelHandoverFailed')
    }
  }

  clearEventLog(): void {
    this.#eventLog.next([])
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
    if (this.#session) await this.parts.sessions.delete(this.#session.id)
    this.#session = undefined
    this.#error.next(undefined)
    await this.#start()
  }

  dispose(): void {
    this.#opened.dispose()
  }

  async #start(): Promise<void> {
    if (await this.#prepare()) this.#connectIfDown()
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
    if (!this.#isOpen && !this.#delivery.hasUnsent) this.#line.close()
  }

  /** Gives whether there is a session. One that has run out makes room for a new one. */
  async #prepare(): Promise<boolean> {
    if (this.#session && !this.#isExpired(this.#session)) return true
    this.#preparing ??= this.#chooseSession().finally(() => {
      this.#preparing = undefined
    })
    try {
      await this.#preparing
    } catch (error) {
      this.#log('Failed to initialize chat', error)
      this.#error.next('notAuthenticated')
    }
    this.#isReady.next(true)
    return this.#session !== undefined
  }

  async #chooseSession(): Promise<void> {
    const { tokens, sessions, messages } = this.parts
    const [userNumber, email] = await Promise.all([tokens.getStoredUserId(), tokens.read('email')])
    if (userNumber === undefined || !email) throw new Error('Nobody is signed in')
    this.#email = email
    const userId = String(userNumber)
    const [known, kept] = await Promise.all([sessions.getAll(), messages.getMessages()])
    const live = known.filter(session => !this.#isExpired(session))
    const found = live.find(session => session.userId === userId)
    const session = found ?? this.#newSession(userId)
    const isLive = ({ sessionId }: ChatMessageModel) => live.some(({ id }) => id === sessionId)
    // Who was without a signal for days still wants an answer.
    const unsent = kept.filter(message => !isLive(message) && message.delivery && message.userId === userId)
    const gone = kept.filter(message => !isLive(message) && !unsent.includes(message))
    this.#isRestored = found !== undefined
    this.#session = session
    // An app that is closed may have sent what it had no time to note.
    const own = [...unsent, ...kept.filter(({ sessionId }) => sessionId === session.id)]
    this.#conversation.open(
      session,
      own.map(message => (message.delivery ? { ...message, delivery: 'mayBeLost' } : message)),
    )
    const expired = known.filter(each => !live.includes(each))
    await Promise.all([
      sessions.save(session),
      messages.deleteAll(gone.map(({ id }) => id)),
      ...expired.map(({ id }) => sessions.delete(id)),
    ])
  }

  #newSession(userId: string): ChatSessionModel {
    return { id: newId(), userId, createdAtMs: Date.now(), lastActivityAtMs: Date.now() }
  }

  #isExpired({ lastActivityAtMs }: ChatSessionModel): boolean {
    return Date.now() - lastActivityAtMs > this.parts.choices.of(sessionLifetimeMs).value
  }

  #keep(change: Partial<ChatSessionModel>): void {
    if (!this.#session) return
    const isSame = Object.entries(change).every(
      ([key, value]) => this.#session?.[key as keyof ChatSessionModel] === value,
    )
    if (isSame) return
    this.#session = { ...this.#session, ...change }
    void this.parts.sessions.save(this.#session)
  }

  #noteUnsent(): void {
    if (!this.#session) return
    const { choices } = this.parts
    const hasUnsent = this.#delivery.hasUnsent
    if (hasUnsent !== choices.of(hasUnsentMessages).value) choices.set(hasUnsentMessages, hasUnsent)
    this.#closeIfDone()
  }

  #onConnected(): void {
    this.#isRestored = true
    this.#isTokenRefused = false
    if (this.#error.value === 'connectionLost' || this.#error.value === 'authFailure') this.#error.next(undefined)
    this.#delivery.onConnected()
  }

  #onBack(): void {
    if (!this.#session || (!this.#isOpen && !this.#delivery.hasUnsent)) return
    this.#error.next(undefined)
    if (this.#line.state.value === 'connected') void this.#delivery.check('after silence')
    else void this.#line.connectAnew()
  }

  /** Phones cut the lines of apps that nobody looks at, and don't tell. */
  #onResumed(awayMs: number): void {
    if (!this.#isOpen || !this.#session || !this.parts.online.value) return
    if (this.#line.state.value === 'connected' && awayMs < longAwayMs) return
    this.#error.next(undefined)
    void this.#line.connectAnew()
  }

  #onText(text: string): void {
    const event = readChatEvent(text)
    if (!event) return
    if (this.parts.isLogging()) this.#eventLog.next([...this.#eventLog.value, receivedEntry(event, text)])
    if (event.type === 'greeting' && event.content) this.#conversation.add({ text: event.content, sender: 'support' })
    if (event.type === 'info' && event.content) this.#conversation.add({ text: event.content, sender: 'system' })
    this.#streaming.handle(event)
    this.#handover.handle(event)
    this.#delivery.onEvent(event)
  }

  #write({ text }: ChatMessageModel): void {
    if (!this.#session) return
    const { id, userId } = this.#session
    const misc = { app_version: AppConfig.version, platform: 'android' }
    this.#line.send({ session_id: id, user_id: userId, message: text, email: this.#email, misc })
    if (this.parts.isLogging()) this.#eventLog.next([...this.#eventLog.value, sentEntry(id, userId, text)])
  }

  async #readHistory(): Promise<readonly ChatMessageModel[] | undefined> {
    if (!this.#session) return undefined
    const { id: sessionId, userId } = this.#session
    try {
      const history = await this.parts.ask(getConversationHistory(sessionId, historySilenceMs))
      this.#handover.follow(history.summary.current_state)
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
    const token = await this.#findToken()
    const url = `${settings.supportChatUrl.replace(/^http/, 'ws')}/api/v4/ws/chat`
    return {
      url: this.#isRestored ? `${url}?restore=true` : url,
      headers: { Authorization: `Bearer ${token}`, 'X-API-Key': settings.supportChatKey },
      protocols: ['support-chat.v4', `bearer.${toWord(token)}`, `key.${toWord(settings.supportChatKey)}`],
    }
  }

  async #findToken(): Promise<string> {
    const { session, tokens } = this.parts
    const expiration = (await tokens.getExpiration()) ?? Number.POSITIVE_INFINITY
    if (this.#isTokenRefused || expiration - Date.now() < tokenIsOldMs) {
      await session.renew().catch(error => this.#log('The chat goes on with an old token', error))
    }
    return session.accessToken ?? ''
  }

  #log(what: string, error: unknown): void {
    AppLogger.i(`[SupportChat/SupportChatUseCase] ${what}: ${error}`)
  }
}

/** Subprotocols may hold few signs besides letters. */
const toWord = (text: string) => btoa(text).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')
