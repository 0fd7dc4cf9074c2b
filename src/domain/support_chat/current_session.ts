import { AppLogger } from '../../diagnostics/app_logger'
import type { Value } from '../../kernel/state'
import { newId } from '../../utils/new_id'
import type { TokenStorageUseCase } from '../session/token_storage_use_case'
import type { ChatMessageModel } from './chat_message'
import { type ChatSessionDbProvider, type ChatSessionModel, dayMs, type SupportChatDbProvider } from './chat_stores'
import type { Conversation } from './conversation'

export interface CurrentSessionParts {
  readonly messages: Pick<SupportChatDbProvider, 'getMessages' | 'deleteAll'>
  readonly sessions: Pick<ChatSessionDbProvider, 'getAll' | 'save' | 'delete'>
  readonly tokens: Pick<TokenStorageUseCase, 'getStoredUserId' | 'read'>
  readonly lifetimeMs: Value<number>
  /** Gives words back to the user that are too old to be sent unasked. */
  readonly giveBack: (words: string) => void
}

/** Who comes back later may have found the answer long ago. */
const worthSendingMs = 14 * dayMs

/** Knows which session the user's words belong to: their last one, until nobody has said anything for a day. */
export class CurrentSession {
  #session: ChatSessionModel | undefined
  #email = ''
  #choice: Promise<void> | undefined
  /** Whether the support service has heard of it. */
  isRestored = false

  constructor(
    private readonly conversation: Conversation,
    private readonly parts: CurrentSessionParts,
  ) {}

  get value(): ChatSessionModel | undefined {
    return this.#session
  }

  get email(): string {
    return this.#email
  }

  /** Opens the conversation, and fails when nobody is signed in. A session that has run out makes room for a new one. */
  async ensure(): Promise<void> {
    if (this.#session && !this.#isExpired(this.#session)) return
    this.#choice ??= this.#choose().finally(() => {
      this.#choice = undefined
    })
    await this.#choice
  }

  keep(change: Partial<ChatSessionModel>): void {
    if (!this.#session) return
    const next = { ...this.#session, ...change }
    const isSame =
      next.lastActivityAtMs === this.#session.lastActivityAtMs && next.handoverId === this.#session.handoverId
    if (isSame) return
    this.#session = next
    void this.parts.sessions.save(next).catch(noteUnkept)
  }

  /** It goes on elsewhere. The next `ensure` takes it up as it is by then. */
  leave(): void {
    this.#session = undefined
  }

  async forget(): Promise<void> {
    const id = this.#session?.id
    this.leave()
    if (id) await this.parts.sessions.delete(id)
  }

  async #choose(): Promise<void> {
    const { tokens, sessions, messages } = this.parts
    const [userNumber, email] = await Promise.all([tokens.getStoredUserId(), tokens.read('email')])
    if (userNumber === undefined || !email) throw new Error('Nobody is signed in')
    const userId = String(userNumber)
    // Without a database the conversation lasts as long as the app is open.
    const [known, kept] = await Promise.all([
      sessions.getAll().catch((): ChatSessionModel[] => []),
      messages.getMessages().catch((): ChatMessageModel[] => []),
    ])
    const live = known.filter(session => !this.#isExpired(session))
    const found = live.find(session => session.userId === userId)
    const session = found ?? { id: newId(), userId, createdAtMs: Date.now(), lastActivityAtMs: Date.now() }
    const isLive = ({ sessionId }: ChatMessageModel) => live.some(({ id }) => id === sessionId)
    // Who was without a signal for days still wants an answer.
    const left = kept.filter(message => !isLive(message) && message.delivery && message.userId === userId)
    const unsent = left.filter(({ timestampMs }) => Date.now() - timestampMs < worthSendingMs)
    const old = left.filter(message => !unsent.includes(message))
    if (old.length > 0) this.parts.giveBack(old.map(({ text }) => text).join(' '))
    const gone = kept.filter(message => !isLive(message) && !unsent.includes(message))
    const expired = known.filter(each => !live.includes(each))

    this.#email = email
    this.isRestored = found !== undefined
    this.#session = session
    const own = [...unsent, ...kept.filter(({ sessionId }) => sessionId === session.id)]
    // An app that is closed may have sent what it had no time to note.
    const toAskFor = (message: ChatMessageModel): ChatMessageModel =>
      message.delivery ? { ...message, delivery: 'mayBeLost' } : message
    this.conversation.open(session, own.map(toAskFor))
    await Promise.all([
      sessions.save(session),
      messages.deleteAll(gone.map(({ id }) => id)),
      ...expired.map(({ id }) => sessions.delete(id)),
    ]).catch(noteUnkept)
  }

  #isExpired({ lastActivityAtMs }: ChatSessionModel): boolean {
    return Date.now() - lastActivityAtMs > this.parts.lifetimeMs.value
  }
}

/** A phone without any room left can still ask for help. */
function noteUnkept(error: unknown): void {
  AppLogger.w(`The chat’s session isn’t kept: ${error}`)
}
