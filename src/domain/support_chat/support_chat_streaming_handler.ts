import type { WsChatEventModel } from './chat_event'
import type { Conversation } from './conversation'

/** Makes one growing message of what comes of an answer piece by piece. One answer is written at a time. */
export class SupportChatStreamingHandler {
  #liveId: string | undefined

  constructor(private readonly conversation: Conversation) {}

  /** The answer that is coming in over the open line. */
  get liveId(): string | undefined {
    return this.#liveId
  }

  handle(event: WsChatEventModel): void {
    const { type, content = '', metadata = {} } = event
    if (type === 'start') this.#start(event.message_id)
    if (!this.#liveId) return
    if (type === 'chunk') this.conversation.update(this.#liveId, ({ text }) => ({ text: text + content }))
    if (type === 'source') {
      const added = event.source ? [event.source] : event.sources
      this.conversation.update(this.#liveId, ({ sources = [] }) => ({ sources: [...sources, ...added] }))
    }
    if (type === 'metadata') this.conversation.update(this.#liveId, () => ({ metadata }))
    if (type === 'end') this.#end(event.ui_elements)
    if (type === 'error') this.drop()
  }

  /** The line has gone. What was written so far stays until the whole answer is found in the history. */
  breakOff(): void {
    this.#liveId = undefined
  }

  /** Answers that will never be whole. */
  drop(): void {
    this.#liveId = undefined
    this.conversation.remove(({ isStreaming }) => isStreaming === true)
  }

  #start(messageId: string | undefined): void {
    // The service has begun another one without a word about the end of this one.
    if (this.#liveId) this.#end([])
    this.conversation.add({ ...(messageId && { id: messageId }), text: '', sender: 'support', isStreaming: true })
    this.#liveId = this.conversation.messages.value.at(-1)?.id
  }

  #end(uiElements: WsChatEventModel['ui_elements']): void {
    const id = this.#liveId
    this.#liveId = undefined
    const isEmpty = this.conversation.messages.value.some(message => message.id === id && message.text === '')
    if (isEmpty && uiElements.length === 0) this.conversation.remove(message => message.id === id)
    else this.conversation.update(id, () => ({ isStreaming: false, uiElements }))
  }
}
