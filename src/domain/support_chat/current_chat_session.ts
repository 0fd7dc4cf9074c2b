import { AppLogger } from '../../diagnostics/app_logger'
import type { ObservableValue } from '../../kernel/state'
import { generateUuid } from '../../utils/generate_uuid'
import type { TokenStorageUseCase } from '../session/token_storage_use_case'
import type { ChatMessageModel } from './chat_message'
import {
  type ChatSessionDbProvider,
  type ChatSessionModel,
  millisecondsPerDay,
  type SupportChatDbProvider,
} from './chat_stores'
import type { SupportChatConversation } from './support_chat_conversation'

export interface CurrentChatSessionDependencies {
  readonly messages: Pick<SupportChatDbProvider, 'getMessages' | 'deleteAll'>
  readonly sessions: Pick<ChatSessionDbProvider, 'getAll' | 'save' | 'delete'>
  readonly tokens: Pick<TokenStorageUseCase, 'getStoredUserId' | 'read'>
  readonly lifetimeMs: ObservableValue<number>
  /** Called with the text of unsent messages that are too old to be sent automatically. */
  readonly returnUnsentText: (words: string) => void
}

/** Unsent messages that are older than this aren't sent automatically: the user may have found the answer long ago. */
const autoSendLimitMs = 14 * millisecondsPerDay

/**
 * The chat session to which new messages belong: the user's last session, or a new one if the last session has expired.
 */
export class CurrentChatSession {
  #session: ChatSessionModel | undefined
  #email = ''
  #opening: Promise<'existing' | 'new'> | undefined
  /** Whether the support service already has the session, so that the next connection restores it. */
  isRestored = false

  constructor(
    private readonly conversation: SupportChatConversation,
    private readonly services: CurrentChatSessionDependencies,
  ) {}

  get value(): ChatSessionModel | undefined {
    return this.#session
  }

  get email(): string {
    return this.#email
  }

  /**
   * Opens the last session, or a new one if it has expired. Resolves to `new` if a new one begins. Rejects if nobody is
   * signed in.
   */
  async ensure(): Promise<'existing' | 'new'> {
    if (this.#session && !this.#isExpired(this.#session)) return 'existing'
    this.#opening ??= this.#open().finally(() => {
      this.#opening = undefined
    })
    return this.#opening
  }

  update(change: Partial<ChatSessionModel>): void {
    if (!this.#session) return
    const next = { ...this.#session, ...change }
    const isSame =
      next.lastActivityAtMs === this.#session.lastActivityAtMs && next.handoverId === this.#session.handoverId
    if (isSame) return
    this.#session = next
    void this.services.sessions.save(next).catch(logStorageError)
  }

  /**
   * Forgets the session when another window takes it over. The next `ensure` reads it from the phone's storage again.
   */
  release(): void {
    this.#session = undefined
  }

  async delete(): Promise<void> {
    const id = this.#session?.id
    this.release()
    if (id) await this.services.sessions.delete(id)
  }

  async #open(): Promise<'existing' | 'new'> {
    const { tokens, sessions, messages } = this.services
    const [userNumber, email] = await Promise.all([tokens.getStoredUserId(), tokens.read('email')])
    if (userNumber === undefined || !email) throw new Error('Nobody is signed in')
    const userId = String(userNumber)
    // If the phone's database can't be read, the chat starts empty, and the conversation lasts until the app is closed.
    const [storedSessions, storedMessages] = await Promise.all([
      sessions.getAll().catch((): ChatSessionModel[] => []),
      messages.getMessages().catch((): ChatMessageModel[] => []),
    ])
    const activeSessions = storedSessions.filter(session => !this.#isExpired(session))
    const existing = activeSessions.find(session => session.userId === userId)
    const session = existing ?? { id: generateUuid(), userId, createdAtMs: Date.now(), lastActivityAtMs: Date.now() }
    const isInActiveSession = ({ sessionId }: ChatMessageModel) => activeSessions.some(({ id }) => id === sessionId)
    // Unsent messages outlive their session: the user may have been without a connection for days.
    const undelivered = storedMessages.filter(
      message => !isInActiveSession(message) && message.delivery && message.userId === userId,
    )
    const toSend = undelivered.filter(({ timestampMs }) => Date.now() - timestampMs < autoSendLimitMs)
    const outdated = undelivered.filter(message => !toSend.includes(message))
    if (outdated.length > 0) this.services.returnUnsentText(outdated.map(({ text }) => text).join(' '))
    const toDelete = storedMessages.filter(message => !isInActiveSession(message) && !toSend.includes(message))
    const expiredSessions = storedSessions.filter(each => !activeSessions.includes(each))

    this.#email = email
    this.isRestored = existing !== undefined
    this.#session = session
    const sessionMessages = [...toSend, ...storedMessages.filter(({ sessionId }) => sessionId === session.id)]
    // If the app was closed right after sending a message, the message is still stored as unsent. So check whether it
    // has arrived before sending it again.
    const markUncertain = (message: ChatMessageModel): ChatMessageModel =>
      message.delivery ? { ...message, delivery: 'mayBeLost' } : message
    this.conversation.open(session, sessionMessages.map(markUncertain))
    await Promise.all([
      sessions.save(session),
      messages.deleteAll(toDelete.map(({ id }) => id)),
      ...expiredSessions.map(({ id }) => sessions.delete(id)),
    ]).catch(logStorageError)
    return existing ? 'existing' : 'new'
  }

  #isExpired({ lastActivityAtMs }: ChatSessionModel): boolean {
    return Date.now() - lastActivityAtMs > this.services.lifetimeMs.value
  }
}

/** Storage errors are only logged, so that the chat works on a phone that is full. */
function logStorageError(error: unknown): void {
  AppLogger.w(`Failed to store the chat’s session: ${error}`)
}
