import type { ComponentType } from 'react'
import { BehaviorSubject } from 'rxjs'
import type { BackButton } from './back_button'
import { commonTexts } from './common_texts'
import type { Value } from './state'

/** What every dialog and sheet gets: what its opener handed over, and the way to close with a result. */
export interface DialogProps<Argument = void, Result = void> {
  readonly argument: Argument
  readonly close: (result?: Result) => void
}

export type AnyDialog = ComponentType<DialogProps<unknown, unknown>>

export interface Overlay {
  readonly id: number
  readonly kind: 'progress' | 'dialog' | 'sheet'
  /** Whether back, or a tap beside it, closes it. */
  readonly isClosable: boolean
  readonly title?: string | undefined
  readonly Content?: AnyDialog
  readonly argument?: unknown
  readonly close: (result?: unknown) => void
}

export type MessageType = 'error' | 'successful' | 'info' | 'newConceptTooltip'

export interface Message {
  readonly id: number
  readonly text: string
  readonly type: MessageType
}

export interface MessageOptions {
  readonly type?: MessageType
  /** Shown as it is also when the phone is offline. */
  readonly force?: boolean
  /** Shown as it is whatever the app's situation. */
  readonly staticText?: boolean
}

const repeatGuardMs = 3000
const nothingSaid = { text: '', at: Number.NEGATIVE_INFINITY }

/** The one place that shows progress, dialogs, sheets and short messages, whatever page they belong to. */
export class Feedback {
  readonly #overlays = new BehaviorSubject<readonly Overlay[]>([])
  readonly #message = new BehaviorSubject<Message | undefined>(undefined)
  #lastMessage = nothingSaid
  #lastId = 0

  constructor(
    private readonly backButton: BackButton,
    /** Offline or in demo mode most messages would mislead: they give way to one that tells the real reason. */
    private readonly situation: () => 'demo' | 'offline' | 'usual',
  ) {}

  get overlays(): Value<readonly Overlay[]> {
    return this.#overlays
  }

  get message(): Value<Message | undefined> {
    return this.#message
  }

  /** Blocks the screen until the work ends, well or badly, whether or not its page is still there. */
  async whileLoading<T>(work: Promise<T>, title?: string): Promise<T> {
    const hide = this.showProgress(title)
    try {
      return await work
    } finally {
      hide()
    }
  }

  showProgress(title?: string): () => void {
    this.forgetMessage()
    return this.#open({ kind: 'progress', isClosable: false, title }, () => {})
  }

  /** Awaited like a page: gives the dialog's result, or undefined when the user just closes it. */
  dialog<Argument, Result>(
    Content: ComponentType<DialogProps<Argument, Result>>,
    argument: Argument,
    { isClosable = true } = {},
  ): Promise<Result | undefined> {
    return this.#ask('dialog', Content as AnyDialog, argument, isClosable) as Promise<Result | undefined>
  }

  sheet<Argument, Result>(
    Content: ComponentType<DialogProps<Argument, Result>>,
    argument: Argument,
  ): Promise<Result | undefined> {
    return this.#ask('sheet', Content as AnyDialog, argument, true) as Promise<Result | undefined>
  }

  showMessage(wanted: string, { type = 'info', force = false, staticText = false }: MessageOptions = {}): void {
    const message = staticText ? { text: wanted, type } : this.#fitting(wanted, type, force)
    const now = performance.now()
    if (message.text === this.#lastMessage.text && now - this.#lastMessage.at < repeatGuardMs) return
    this.#lastMessage = { text: message.text, at: now }
    this.#message.next({ id: ++this.#lastId, ...message })
  }

  hideMessage(id: number): void {
    if (this.#message.value?.id === id) this.#message.next(undefined)
  }

  /** For a new attempt: what was said of the last one is no longer true, or has to be said again. */
  forgetMessage(): void {
    this.#lastMessage = nothingSaid
    this.#message.next(undefined)
  }

  #fitting(text: string, type: MessageType, force: boolean): { text: string; type: MessageType } {
    const situation = this.situation()
    if (situation === 'demo') return { text: commonTexts.notSupportedInDemoModeError, type: 'info' }
    if (situation === 'offline' && !force) return { text: commonTexts.noInternetConnectionError, type: 'info' }
    return { text, type }
  }

  #ask(kind: 'dialog' | 'sheet', Content: AnyDialog, argument: unknown, isClosable: boolean): Promise<unknown> {
    return new Promise(resolve => {
      this.#open({ kind, isClosable, Content, argument }, resolve)
    })
  }

  #open(look: Omit<Overlay, 'id' | 'close'>, settle: (result: unknown) => void): (result?: unknown) => void {
    const id = ++this.#lastId
    const removeBackHandler = this.backButton.add(() => {
      if (look.isClosable) close()
    })
    const close = (result?: unknown) => {
      if (!this.#overlays.value.some(overlay => overlay.id === id)) return
      this.#overlays.next(this.#overlays.value.filter(overlay => overlay.id !== id))
      removeBackHandler()
      settle(result)
    }
    this.#overlays.next([...this.#overlays.value, { id, ...look, close }])
    return close
  }
}
