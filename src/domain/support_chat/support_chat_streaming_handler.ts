import type { WsChatEventModel } from './chat_event'
import type { SupportChatConversation } from './support_chat_conversation'

/** Combines the parts of a streamed answer into one message. Only one answer is streamed at a time. */
export class SupportChatStreamingHandler {
  #liveId: string | undefined

  constructor(private readonly conversation: SupportChatConversation) {}

  /** ID of the answer that is being received. */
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
    if (type === 'error') this.removeIncomplete()
  }

  /**
   * Keeps the incomplete answer visible after the connection is lost, until the history contains the complete one. If
   * nothing of it has arrived, removes it.
   */
  onConnectionLost(): void {
    this.conversation.remove(({ id, text }) => id === this.#liveId && text === '')
    this.#liveId = undefined
  }

  /** Removes answers that will never be complete. */
  removeIncomplete(): void {
    this.#liveId = undefined
    this.conversation.remove(({ isStreaming }) => isStreaming === true)
  }

  #start(messageId: string | undefined): void {
    // The service has started a new answer without ending the previous one, so end that first.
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
