import { BehaviorSubject, skip } from 'rxjs'
import type { ApiCallSender } from '../../cloud/api_call'
import {
  type ChatHandoverState,
  cancelHandover,
  getConversationHistory,
  initiateHandover,
  submitFeedback,
} from '../../cloud/api_calls/support_chat'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { AppConfig } from '../../kernel/app_config'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { CrossWindowMutex } from '../../platform/cross_window_mutex'
import { AppLifeCycle } from '../../platform/life_cycle'
import { type OpenWebSocketFunction, type WebSocketAddress, WebSocketFactory } from '../../platform/web_socket_factory'
import { PreferenceStore } from '../../storage/preference_store'
import { SessionTokenUseCase } from '../session/session_token_use_case'
import { TokenStorageUseCase } from '../session/token_storage_use_case'
import { parseChatEvent } from './chat_event'
import type { ChatMessageModel } from './chat_message'
import { ChatProxySettings } from './chat_proxy_settings'
import { type ChatAuthenticationDependencies, getChatSocketAddress } from './chat_socket_address'
import { ChatSocketDebugLog } from './chat_socket_debug_log'
import {
  ChatSessionDbProvider,
  type ChatSessionModel,
  chatSessionLifetimeMsPreference,
  SupportChatDbProvider,
} from './chat_stores'
import { CurrentChatSession, type CurrentChatSessionDependencies } from './current_chat_session'
import { convertChatHistoryToMessages } from './merge_history'
import { ReliableChatMessageSender } from './reliable_chat_message_sender'
import { SupportChatApiProvider } from './support_chat_api_provider'
import { SupportChatConversation } from './support_chat_conversation'
import { SupportChatHandoverHandler } from './support_chat_handover_handler'
import { SupportChatStreamingHandler } from './support_chat_streaming_handler'
import { type SupportChatConnectionState, SupportChatWsProvider } from './support_chat_ws_provider'
import { hasUnsentChatMessagesPreference, supportChatDraftPreference } from './unsent_messages'

export type SupportChatErrorType =
  | 'notAuthenticated'
  | 'connectionLost'
  | 'authFailure'
  | 'responseTimeout'
  | 'handoverFailed'
  | 'cancelHandoverFailed'
  | 'openElsewhere'

interface SupportChatDependencies
  extends ChatAuthenticationDependencies,
    Omit<CurrentChatSessionDependencies, 'lifetimeMs' | 'returnUnsentText'> {
  readonly openSocket: OpenWebSocketFunction
  readonly send: ApiCallSender
  readonly messages: Pick<SupportChatDbProvider, 'getMessages' | 'save' | 'deleteAll'>
  readonly tokens: Pick<TokenStorageUseCase, 'getStoredUserId' | 'read' | 'getExpiration'>
  readonly online: ObservableValue<boolean>
  /** Checks at once whether the phone is online again. */
  readonly checkConnection: () => void
  /** Whether the phone reports a network, even if the server can't be reached. */
  readonly hasNetwork: ObservableValue<boolean>
  readonly lifeCycle: Pick<AppLifeCycle, 'state'>
  readonly preferences: PreferenceStore
  /** Lets only one window of the app use the chat. Two windows would send waiting messages twice. */
  readonly windowLock: Pick<CrossWindowMutex, 'take' | 'giveBack'>
  readonly eventLog: ChatSocketDebugLog
  readonly proxy: Pick<ChatProxySettings, 'applyStored'>
}

const historyTimeoutMs = 5000
const reconnectAfterMs = 30_000
const doubleTapMs = 500

/**
 * The user's conversation with Support. It's connected while the chat is open, and afterwards until all messages are
 * delivered and answered.
 */
export class SupportChatUseCase {
  static readonly provided = provideWhileSignedIn(
    get =>
      new SupportChatUseCase({
        openSocket: get(WebSocketFactory).open,
        send: get(SupportChatApiProvider).send,
        messages: get(SupportChatDbProvider),
        sessions: get(ChatSessionDbProvider),
        tokens: get(TokenStorageUseCase),
        session: get(SessionTokenUseCase),
        online: get(ConnectivityUseCase).online,
        checkConnection: () => get(ConnectivityUseCase).checkNow(),
        hasNetwork: get(ConnectivityUseCase).networkStatus,
        lifeCycle: get(AppLifeCycle),
        preferences: get(PreferenceStore),
        windowLock: new CrossWindowMutex('support chat'),
        proxy: get(ChatProxySettings),
        eventLog: new ChatSocketDebugLog(() => get(Gatekeeper).isOn('supportChatDebugPanel')),
      }),
  )

  readonly eventLog: ChatSocketDebugLog
  readonly #error = new BehaviorSubject<SupportChatErrorType | undefined>(undefined)
  readonly #disposables = new DisposableResources()
  readonly #conversation: SupportChatConversation
  readonly #session: CurrentChatSession
  readonly #streaming: SupportChatStreamingHandler
  readonly #handover: SupportChatHandoverHandler
  readonly #socket: SupportChatWsProvider
  readonly #delivery: ReliableChatMessageSender
  #isOpen = false
  #isTokenRefused = false

  constructor(private readonly services: SupportChatDependencies) {
    this.eventLog = services.eventLog
    this.#conversation = new SupportChatConversation(services.messages)
    const lifetimeMs = services.preferences.of(chatSessionLifetimeMsPreference)
    this.#session = new CurrentChatSession(this.#conversation, {
      ...services,
      lifetimeMs,
      returnUnsentText: words =>
        services.preferences.change(supportChatDraftPreference, draft => `${draft} ${words}`.trim()),
    })
    this.#streaming = new SupportChatStreamingHandler(this.#conversation)
    this.#handover = new SupportChatHandoverHandler(this.#conversation, handoverId =>
      this.#session.update({ handoverId }),
    )
    this.#socket = new SupportChatWsProvider(services.openSocket, () => this.#findAddress(), {
      onConnected: () => this.#onConnected(),
      onText: text => this.#onText(text),
      onLost: () => this.#delivery.onLost(),
      onError: error => {
        this.#isTokenRefused = error === 'authFailure'
        this.#error.next(error)
      },
      isNeeded: () => this.#isConnectionNeeded,
    })
    this.#delivery = new ReliableChatMessageSender({
      conversation: this.#conversation,
      streaming: this.#streaming,
      connection: this.#socket,
      handoverState: this.#handover.state,
      send: message => this.#write(message),
      readHistory: () => this.#readHistory(),
      onAnswered: () => this.#session.update({ lastActivityAtMs: Date.now() }),
      onTimeout: () => this.#error.next('responseTimeout'),
    })
    this.#disposables.add(this.#conversation.messages.subscribe(() => this.#updateUnsent()))
    this.#disposables.add(this.#delivery.unansweredQuestions.subscribe(() => this.#closeIfDone()))
    this.#disposables.add(services.online.pipe(skip(1)).subscribe(isOnline => isOnline && this.#onOnline()))
    // Close the socket when the phone loses its network. The socket doesn't notice this itself, so new messages would
    // be lost.
    this.#disposables.add(services.hasNetwork.subscribe(isUp => !isUp && this.#socket.close()))
    let pausedAtMs = Date.now()
    this.#disposables.add(
      services.lifeCycle.state.pipe(skip(1)).subscribe(state => {
        if (state !== 'resumed') pausedAtMs = Date.now()
        else this.#onResumed(Date.now() - pausedAtMs)
      }),
    )
    for (const part of [this.#handover, this.#delivery, this.#socket]) this.#disposables.add(part)
  }

  /** The messages of the conversation, oldest first. */
  get messages(): ObservableValue<readonly ChatMessageModel[]> {
    return this.#conversation.messages
  }

  /** Whether the messages are stored on the phone. If they aren't, unsent messages are lost when the app closes. */
  get isStored(): ObservableValue<boolean> {
    return this.#conversation.isStored
  }

  get connection(): ObservableValue<SupportChatConnectionState> {
    return this.#socket.state
  }

  get online(): ObservableValue<boolean> {
    return this.services.online
  }

  get error(): ObservableValue<SupportChatErrorType | undefined> {
    return this.#error
  }

  get unansweredQuestions(): ObservableValue<readonly string[]> {
    return this.#delivery.unansweredQuestions
  }

  get handoverState(): ObservableValue<ChatHandoverState> {
    return this.#handover.state
  }

  get agentTypingName(): ObservableValue<string | undefined> {
    return this.#handover.agentTypingName
  }

  get currentSession(): ChatSessionModel | undefined {
    return this.#session.value
  }

  /**
   * Shows the stored messages, then connects to the chat service. If another window uses the chat, this window takes
   * over.
   */
  async open(): Promise<void> {
    this.#isOpen = true
    this.#error.next(undefined)
    await this.#connect()
  }

  /** Closes the chat, but stays connected until all messages are sent and the expected answers have arrived. */
  close(): void {
    this.#isOpen = false
    this.#closeIfDone()
  }

  /** Sends messages from before the last restart, unless another window uses the chat. */
  async sendUnsentMessages(): Promise<void> {
    await this.#connect('ifFree')
    this.#closeIfDone()
  }

  /**
   * Adds the user's message to the conversation and sends it as soon as possible. Resolves to false if the chat can't
   * be used now.
   */
  async sendMessage(text: string): Promise<boolean> {
    if (text.trim() === '' || this.#isDoubleTap(text)) return true
    this.#error.next(undefined)
    if (!(await this.#prepare())) return false
    this.#session.update({ lastActivityAtMs: Date.now() })
    this.#delivery.send(text)
    this.#connectIfDown()
    return true
  }

  /** Clears the error and tries again. Call this when the user taps the error message. */
  async retry(): Promise<void> {
    this.#error.next(undefined)
    if (!(await this.#prepare())) return
    const canCheck = this.#socket.state.value === 'connected' && !this.#delivery.isHistoryBlocked
    if (canCheck) await this.#delivery.check('after silence')
    else await this.#socket.reconnect()
  }

  async submitMessageFeedback(messageId: string, isPositive: boolean): Promise<void> {
    const session = await this.#takeSession()
    if (!session) return
    const [rating, ratingText] = isPositive ? [5, 'good'] : [1, 'bad']
    await this.services.send(submitFeedback(session.id, messageId, rating, `${messageId} ${ratingText}`))
    this.#conversation.update(messageId, () => ({ feedbackRating: rating }))
  }

  async requestHandover(): Promise<void> {
    this.#error.next(undefined)
    const session = await this.#takeSession()
    if (!session) return
    try {
      this.#handover.onRequested(await this.services.send(initiateHandover(session.id, session.userId)))
    } catch (error) {
      // The server may have started the chat with the human agent although its response was lost, so check this.
      if (AppFailure.from(error).kind !== 'refused') await this.#delivery.check('after silence')
      if (this.#handover.state.value !== 'aiActive') return
      this.#log('Failed to initiate handover', error)
      this.#error.next('handoverFailed')
    }
  }

  async cancelHandover(): Promise<void> {
    this.#error.next(undefined)
    const id = (await this.#takeSession())?.handoverId
    try {
      if (!id) throw new AppFailure('unexpected', 'The handover’s ID is unknown')
      await this.services.send(cancelHandover(id))
      this.#handover.reset()
    } catch (error) {
      // Canceling also fails if an agent has just joined, or if the service has stopped looking for an agent. Update
      // the state of the chat to find this out, and don't show an error in these cases.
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

  async startNewSession(): Promise<void> {
    this.#socket.close()
    this.#delivery.reset()
    this.#conversation.remove(() => true)
    this.#handover.reset()
    await this.#session.delete()
    this.#error.next(undefined)
    await this.#connect()
  }

  dispose(): void {
    this.#disposables.dispose()
    this.services.windowLock.giveBack()
  }

  async #connect(how?: 'ifFree'): Promise<void> {
    if (await this.#prepare(how)) this.#connectIfDown()
  }

  /** Returns the current chat session. If the chat is in use in another window, this window takes it over first. */
  async #takeSession(): Promise<ChatSessionModel | undefined> {
    if (!this.#session.value) await this.#connect()
    return this.#session.value
  }

  /** Disconnects because another window uses the chat now. That window stores further messages on the phone. */
  #onTakenAway(): void {
    this.#socket.close()
    this.#delivery.reset()
    this.#session.release()
    this.#error.next('openElsewhere')
  }

  /** Whether this is an accidental double tap: some people tap buttons twice. */
  #isDoubleTap(text: string): boolean {
    const last = this.messages.value.findLast(({ sender }) => sender === 'user')
    return last?.text === text && Date.now() - last.timestampMs < doubleTapMs
  }

  #connectIfDown(): void {
    const isDown = this.#socket.state.value === 'off' || this.#socket.state.value === 'pausing'
    if (!isDown) return
    if (this.services.online.value) void this.#socket.connect()
    // The chat connects when the phone is online again. If only our server can't be reached, that's right after this.
    else this.services.checkConnection()
  }

  get #isConnectionNeeded(): boolean {
    return this.#delivery.hasUnsent || this.#delivery.isAnswerDue
  }

  #closeIfDone(): void {
    // Stay connected while answers are pending. If they were loaded from the history later, their buttons would be
    // missing.
    if (!this.#isOpen && !this.#isConnectionNeeded) this.#socket.close()
  }

  /**
   * Prepares the chat for use. Resolves to false if another window uses the chat or there is no session. With `ifFree`,
   * the chat isn't taken over from other windows.
   */
  async #prepare(how: 'now' | 'ifFree' = 'now'): Promise<boolean> {
    if (!(await this.services.windowLock.take(how, () => this.#onTakenAway()))) return false
    try {
      // The agent of an expired session isn't in the new one.
      if ((await this.#session.ensure()) === 'new') this.#handover.reset()
      return true
    } catch (error) {
      this.#log('Failed to initialize chat', error)
      this.#error.next('notAuthenticated')
      return false
    }
  }

  #updateUnsent(): void {
    if (!this.#session.value) return
    const { preferences } = this.services
    const hasUnsent = this.#delivery.hasUnsent
    if (hasUnsent !== preferences.of(hasUnsentChatMessagesPreference).value)
      preferences.set(hasUnsentChatMessagesPreference, hasUnsent)
    this.#closeIfDone()
  }

  #onConnected(): void {
    this.#session.isRestored = true
    this.#isTokenRefused = false
    if (this.#error.value === 'connectionLost' || this.#error.value === 'authFailure') this.#error.next(undefined)
    this.#delivery.onConnected()
  }

  #onOnline(): void {
    if (!this.#session.value || (!this.#isOpen && !this.#delivery.hasUnsent)) return
    this.#error.next(undefined)
    if (this.#socket.state.value === 'connected') void this.#delivery.check('after silence')
    else void this.#socket.reconnect()
  }

  /**
   * Reconnects when the app returns to the foreground, unless it was away only briefly and is still connected. Phones
   * close the connections of apps in the background without reporting it.
   */
  #onResumed(awayMs: number): void {
    if (!this.#isOpen || !this.#session.value || !this.services.online.value) return
    if (this.#socket.state.value === 'connected' && awayMs < reconnectAfterMs) return
    this.#error.next(undefined)
    void this.#socket.reconnect()
  }

  #onText(text: string): void {
    const event = parseChatEvent(text)
    if (!event) {
      this.#log('Error parsing WS event')
      return
    }
    this.eventLog.addReceived(event, text)
    if (event.type === 'unknown') this.#log('Unknown WebSocket event type received')
    if (event.type === 'auth') {
      this.#log(`WS auth confirmed: userId=${event.user_id}, method=WsChatAuthMethod.${event.auth_method}`)
    }
    if (event.type === 'greeting' && event.content) this.#conversation.add({ text: event.content, sender: 'support' })
    if (event.type === 'info' && event.content) this.#conversation.add({ text: event.content, sender: 'system' })
    // After an error, the incomplete answer disappears, so explain that to the user.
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
    this.#socket.send({ session_id: id, user_id: userId, message: text, email, misc })
    this.eventLog.addSent(id, userId, text)
  }

  async #readHistory(): Promise<readonly ChatMessageModel[] | undefined> {
    const session = this.#session.value
    if (!session) return undefined
    const { id: sessionId, userId } = session
    const { value: previousState } = this.#handover.state
    try {
      const history = await this.services.send(getConversationHistory(sessionId, historyTimeoutMs))
      // If the state has changed during the request, keep it: it comes from a socket event, which is newer than the
      // history.
      if (this.#handover.state.value === previousState) this.#handover.setState(history.summary.current_state)
      return convertChatHistoryToMessages(history, { sessionId, userId })
    } catch (error) {
      const { kind, status } = AppFailure.from(error)
      if (status === 404) return []
      if (kind === 'unreachable' || kind === 'timedOut' || kind === 'cancelled') throw error
      this.#log('Server history unavailable', error)
      return undefined
    }
  }

  async #findAddress(): Promise<WebSocketAddress> {
    await this.services.proxy.applyStored()
    const { isRestored } = this.#session
    return getChatSocketAddress(this.services, { isRestored, isTokenRefused: this.#isTokenRefused })
  }

  #log(what: string, error?: unknown): void {
    AppLogger.i(`[SupportChat/SupportChatUseCase] ${what}${error === undefined ? '' : `: ${error}`}`)
  }
}
