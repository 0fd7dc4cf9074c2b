import { randomUUID } from 'node:crypto'
import type { Cloud } from '../cloud'
import { answerTo, longAnswer } from './answers'
import type { Listener } from './listener'

interface Element {
  readonly type: string
  readonly label: string
  readonly value: string
  readonly style?: string
}

const chunkMs = 60
const secondMs = 1000
const agent = { agent_name: 'Dana' }

export const quickReply = (text: string): Element => ({ type: 'quick_reply', label: text, value: text })

/**
 * One conversation as the support service keeps it. An answer that was begun is written to its end, also when nobody
 * listens any more, and is found in the history then.
 */
export class Conversation {
  readonly #messages: object[] = []
  readonly #events: object[] = []
  #state = 'ai_active'
  #handoverId: string | undefined
  #listener: Listener | undefined
  /** Answers are written one after the other. */
  #writing: Promise<void> = Promise.resolve()

  /** Some words make the service do what else happens once in a while. */
  readonly #specials: Readonly<Record<string, (to: Listener, rest: string) => void | Promise<void>>> = {
    silent: () => {},
    drop: to => to.spoil('cut'),
    close: (to, code) => to.close(Number(code)),
    say: (to, text) => this.write(text, to),
    agent: () => void this.callPerson(),
    long: to => this.write(longAnswer, to, undefined, chunkMs / 4),
    slow: to => this.write('word '.repeat(140).trim(), to, undefined, secondMs),
    error: to => {
      this.#begin(to, 'I was about')
      to.tell({ type: 'error', error: 'on purpose' })
    },
    twice: to => {
      this.#begin(to, 'First')
      return this.write('Second', to)
    },
    buttons: to => {
      const reset = { type: 'button', label: 'Reset', value: 'reset', style: 'disabled' }
      return this.write('Is it on?', to, [reset, { type: 'quick_reply', label: 'Yes', value: 'yes please' }])
    },
  }

  constructor(
    private readonly cloud: Cloud,
    private readonly sessionId: string,
  ) {}

  get isEmpty(): boolean {
    return this.#messages.length + this.#events.length === 0
  }

  get history(): object {
    const summary = { session_id: this.sessionId, current_state: this.#state, total_messages: this.#messages.length }
    return { summary, messages: this.#messages, events: this.#events }
  }

  /** `by` is where the question came from, and where its answer goes. */
  hear(text: string, by: Listener): void {
    this.#listener = by
    this.#keep('user', text)
    if (this.#state === 'agent_active') this.#answerAsPerson(text)
    else if (this.#state === 'ai_active') this.#writing = this.#writing.then(() => this.#answer(text, by))
  }

  /** The same phone has opened another line. */
  moveTo(line: Listener): void {
    if (this.#listener?.token === line.token) this.#listener = line
  }

  /** Asking twice is the same as once. Whoever has written nothing yet is found by their open chat. */
  callPerson(from?: Listener): string {
    if (this.#handoverId) return this.#handoverId
    this.#listener = from ?? this.#listener
    const id = randomUUID()
    this.#handoverId = id
    this.#state = 'agent_connecting'
    this.#note('initiated')
    this.#listener?.tell({ type: 'handover_initiated', handover_id: id })
    this.cloud.later(() => this.#handoverId === id && this.#join(), 2)
    return id
  }

  cancel(id: string): void {
    if (this.#handoverId !== id) return
    this.#note('cancelled')
    this.#backToAssistant()
  }

  async write(text: string, to: Listener, elements?: readonly Element[], pauseMs = chunkMs): Promise<void> {
    const id = randomUUID()
    const at = new Date()
    to.tell({ type: 'start', message_id: id })
    for (const part of text.match(/\s*\S+(\s+\S+){0,3}/g) ?? []) {
      await this.#pause(pauseMs)
      to.tell({ type: 'chunk', content: part })
    }
    to.tell({ type: 'end', ...(elements && { ui_elements: elements }) })
    this.#keep('ai', text, { message_id: id, timestamp: at.toISOString() })
  }

  async #answer(text: string, to: Listener): Promise<void> {
    await this.#pause(chunkMs)
    const [word = '', ...others] = text.split(' ')
    const special = this.#specials[word]
    if (special) await special(to, others.join(' '))
    else await this.write(answerTo(text), to)
  }

  #begin(to: Listener, content: string): void {
    to.tell({ type: 'start', message_id: randomUUID() })
    to.tell({ type: 'chunk', content })
  }

  #join(): void {
    this.#state = 'agent_active'
    this.#note('agent_joined', agent)
    this.#listener?.tell({ type: 'agent_joined', ...agent })
    this.#sayAsPerson('Hi, this is Dana. What can I do for you?')
  }

  #answerAsPerson(text: string): void {
    if (!/\b(bye|thanks)\b/i.test(text)) {
      this.#sayAsPerson(`Let me see. You wrote “${text}”.`)
      return
    }
    this.#note('completed')
    this.#listener?.tell({ type: 'handover_complete' })
    this.#backToAssistant()
  }

  #sayAsPerson(content: string): void {
    this.#listener?.tell({ type: 'agent_typing', ...agent })
    this.cloud.later(() => {
      const id = randomUUID()
      this.#keep('agent', content, { message_id: id, ...agent })
      this.#listener?.tell({ type: 'agent_message', message_id: id, content, ...agent })
    })
  }

  #backToAssistant(): void {
    this.#handoverId = undefined
    this.#state = 'ai_active'
  }

  #keep(sender: string, content: string, more: object = {}): void {
    const own = { message_id: randomUUID(), timestamp: new Date().toISOString() }
    this.#messages.push({ ...own, sender_type: sender, content, ...more })
  }

  #note(subtype: string, details: object = {}): void {
    const timestamp = new Date().toISOString()
    const event = { event_id: randomUUID(), event_type: 'handover', event_subtype: subtype, timestamp, details }
    this.#events.push(event)
  }

  #pause(ms: number): Promise<void> {
    return new Promise(resolve => this.cloud.later(resolve, ms / 1500))
  }
}
