import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../../kernel/state'
import { generateUuid } from '../../utils/generate_uuid'
import type { ChatMessageModel } from './chat_message'
import type { ChatSessionModel, SupportChatDbProvider } from './chat_stores'

/**
 * Whether a message is stored. Notices without a `systemKey` aren't stored, and a streamed answer only once it's
 * complete.
 */
const shouldStore = ({ isStreaming, sender, systemKey }: ChatMessageModel) =>
  !isStreaming && (sender !== 'system' || systemKey)

/** The messages of the current session, oldest first. Changes are stored on the phone. */
export class SupportChatConversation {
  readonly #messages = new BehaviorSubject<readonly ChatMessageModel[]>([])
  #stored = new Map<string, ChatMessageModel>()
  readonly #isStored = new BehaviorSubject(true)
  #session: Pick<ChatMessageModel, 'sessionId' | 'userId'> = { sessionId: '', userId: '' }

  constructor(private readonly storedMessages: Pick<SupportChatDbProvider, 'save' | 'deleteAll'>) {}

  get messages(): ObservableValue<readonly ChatMessageModel[]> {
    return this.#messages
  }

  /** Whether the latest changes are stored on the phone. If they aren't, they are lost when the app closes. */
  get isStored(): ObservableValue<boolean> {
    return this.#isStored
  }

  /** Shows the messages of a session. Unsent messages of earlier sessions are moved to this session. */
  open({ id, userId }: ChatSessionModel, messages: readonly ChatMessageModel[]): void {
    this.#session = { sessionId: id, userId }
    this.#stored = new Map(messages.filter(({ sessionId }) => sessionId === id).map(message => [message.id, message]))
    this.change(() => messages.map(message => (message.sessionId === id ? message : { ...message, sessionId: id })))
  }

  add(message: Pick<ChatMessageModel, 'text' | 'sender'> & Partial<ChatMessageModel>): void {
    const lastMs = this.#messages.value.at(-1)?.timestampMs ?? 0
    const newMessage = {
      id: generateUuid(),
      ...this.#session,
      timestampMs: Math.max(Date.now(), lastMs + 1),
      ...message,
    }
    this.change(messages => [...messages.filter(({ id }) => id !== newMessage.id), newMessage])
  }

  update(id: string | undefined, change: (message: ChatMessageModel) => Partial<ChatMessageModel>): void {
    this.change(messages => messages.map(each => (each.id === id ? { ...each, ...change(each) } : each)))
  }

  remove(isUnwanted: (message: ChatMessageModel) => boolean): void {
    this.change(messages => messages.filter(message => !isUnwanted(message)))
  }

  change(change: (messages: readonly ChatMessageModel[]) => readonly ChatMessageModel[]): void {
    const next = change(this.#messages.value)
    this.#messages.next(next)
    const toStore = next.filter(shouldStore)
    const changed = toStore.filter(message => this.#stored.get(message.id) !== message)
    const ids = new Set(toStore.map(({ id }) => id))
    const removed = [...this.#stored.keys()].filter(id => !ids.has(id))
    this.#stored = new Map(toStore.map(message => [message.id, message]))
    // After a failure, try all messages again.
    const unsaved = this.#isStored.value ? changed : toStore
    if (changed.length > 0) void this.storedMessages.save(unsaved).then(isStored => this.#isStored.next(isStored))
    if (removed.length > 0) void this.storedMessages.deleteAll(removed)
  }
}
