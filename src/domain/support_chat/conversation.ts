import { BehaviorSubject } from 'rxjs'
import type { Value } from '../../kernel/state'
import { newId } from '../../utils/new_id'
import type { ChatMessageModel } from './chat_message'
import type { ChatSessionModel, SupportChatDbProvider } from './chat_stores'

/** Notices of the service are for now only, and a growing answer is kept when it's whole. */
const isKept = ({ isStreaming, sender, systemKey }: ChatMessageModel) =>
  !isStreaming && (sender !== 'system' || systemKey)

/** The messages of the present session, oldest first. The phone's store follows them. */
export class Conversation {
  readonly #messages = new BehaviorSubject<readonly ChatMessageModel[]>([])
  #kept = new Map<string, ChatMessageModel>()
  #session: Pick<ChatMessageModel, 'sessionId' | 'userId'> = { sessionId: '', userId: '' }

  constructor(private readonly store: Pick<SupportChatDbProvider, 'save' | 'deleteAll'>) {}

  get messages(): Value<readonly ChatMessageModel[]> {
    return this.#messages
  }

  /** Messages that come from another session belong to this one from now on. */
  open({ id, userId }: ChatSessionModel, messages: readonly ChatMessageModel[]): void {
    this.#session = { sessionId: id, userId }
    this.#kept = new Map(messages.filter(({ sessionId }) => sessionId === id).map(message => [message.id, message]))
    this.change(() => messages.map(message => (message.sessionId === id ? message : { ...message, sessionId: id })))
  }

  add(message: Pick<ChatMessageModel, 'text' | 'sender'> & Partial<ChatMessageModel>): void {
    const lastMs = this.#messages.value.at(-1)?.timestampMs ?? 0
    const made = { id: newId(), ...this.#session, timestampMs: Math.max(Date.now(), lastMs + 1), ...message }
    this.change(messages => [...messages.filter(({ id }) => id !== made.id), made])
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
    const kept = next.filter(isKept)
    const changed = kept.filter(message => this.#kept.get(message.id) !== message)
    const ids = new Set(kept.map(({ id }) => id))
    const gone = [...this.#kept.keys()].filter(id => !ids.has(id))
    this.#kept = new Map(kept.map(message => [message.id, message]))
    if (changed.length > 0) void this.store.save(changed)
    if (gone.length > 0) void this.store.deleteAll(gone)
  }
}
