import type { ComponentType } from 'react'
import { BehaviorSubject } from 'rxjs'
import type { BackButton } from './back_button'
import { commonTexts } from './common_texts'
import { AppFailure } from './failure'
import type { OpenPage } from './open_page'
import type { Router } from './router'
import type { ReadonlyValue } from './state'

/** What every dialog and sheet gets: what its opener handed over, and the way to close with a result. */
export interface DialogProps<Argument = void, Result = void> {
  readonly argument: Argument
  readonly close: (result?: Result) => void
}

type AnyDialog = ComponentType<DialogProps<unknown, unknown>>

/** A dialog or sheet. It belongs to the page that was on top when it opened: it finds its blocs and closes with it. */
export interface Overlay {
  readonly id: number
  readonly kind: 'dialog' | 'sheet'
  readonly page: OpenPage | undefined
  /** Whether back closes it. */
  readonly isClosable: boolean
  readonly closesOnOutsideTap: boolean
  /** A sheet of its own shape brings its frame along. */
  readonly frame: 'usual' | 'own'
  readonly Content: AnyDialog
  readonly argument: unknown
  readonly close: (result?: unknown) => void
}

/** What a user hears who has stopped waiting for a change that went on. Both name what was changed. */
interface ResultMessages {
  readonly done: string
  readonly failed: string
}

/** Work that the user has to wait for. After a while they needn't any more. */
export interface Progress {
  readonly id: number
  readonly title: string | undefined
  readonly dismiss: (() => void) | undefined
}

type MessageType = 'error' | 'successful' | 'info' | 'newConceptTooltip'

/** What follows from what is said, for whoever wants it. */
export interface MessageAction {
  readonly label: string
  readonly onTap: () => void
}

export interface Message {
  readonly id: number
  readonly text: string
  readonly type: MessageType
  readonly action?: MessageAction | undefined
  readonly staysDuringWork?: boolean | undefined
}

export interface MessageOptions {
  readonly type?: MessageType
  /** Shown as it is also when the phone is offline. */
  readonly force?: boolean
  /** Shown as it is whatever the app's situation. */
  readonly staticText?: boolean
  /** Goes with the words: where others take their place it isn't there. */
  readonly action?: MessageAction
  /** For what was paid: the attempt that begins by itself after it doesn't take the words away. */
  readonly staysDuringWork?: boolean
}

interface DialogOptions {
  /** Without it only the dialog's own buttons close it. */
  readonly isClosable?: boolean
  /** For an editor, whose changes a stray tap would lose. */
  readonly closesOnOutsideTap?: boolean
  /** Closes the dialog without a result when this settles, because there is nothing left to decide. */
  readonly until?: Promise<unknown> | undefined
}

interface ChangeOptions {
  /** For what isn't to be seen: the user hears at once that it is done, and not only when they have stopped waiting. */
  readonly showsSuccess?: boolean
  /** What is being done, for what may take a while. */
  readonly title?: string
}

const repeatGuardMs = 3000
const nothingSaid = { text: '', at: Number.NEGATIVE_INFINITY, page: undefined }
const patienceMs = 5000
/** Who says something and closes the page with the next breath means the page below. */
const breathMs = 300

/** For a change that may have been done or not: whether it was the line's fault or the cloud's. */
export const unknownOutcomeMessage = ({ status }: AppFailure): string =>
  status === undefined ? commonTexts.unclearEndError : commonTexts.unclearOutageError

/** The one place that shows progress, dialogs, sheets and short messages. */
export class Feedback {
  readonly #overlays = new BehaviorSubject<readonly Overlay[]>([])
  readonly #progress = new BehaviorSubject<readonly Progress[]>([])
  readonly #message = new BehaviorSubject<Message | undefined>(undefined)
  #last: { readonly text: string; readonly at: number; readonly page: OpenPage | undefined } = nothingSaid
  #lastId = 0

  constructor(
    private readonly backButton: BackButton,
    private readonly router: Router,
    /** Offline or in demo mode most messages would mislead: they give way to one that tells the real reason. */
    private readonly situation: () => 'demo' | 'offline' | 'usual',
  ) {
    router.pages.subscribe(pages => this.#follow(pages))
  }

  get overlays(): ReadonlyValue<readonly Overlay[]> {
    return this.#overlays
  }

  get progress(): ReadonlyValue<readonly Progress[]> {
    return this.#progress
  }

  get message(): ReadonlyValue<Message | undefined> {
    return this.#message
  }

  /**
   * Blocks the screen until the work ends, well or badly, whether or not its page is still there. A user who has waited
   * long enough may go on: then it fails as `cancelled`, and what it would have led to doesn't happen behind their back.
   * The work itself goes on; a change tells by its late word how it has ended.
   */
  async whileLoading<T>(work: Promise<T>, title?: string, lateWord?: ResultMessages): Promise<T> {
    let dismiss = () => {}
    const left = new Promise<never>((_, reject) => {
      dismiss = () => {
        reject(new AppFailure('cancelled', 'The user has stopped waiting'))
        if (!lateWord) return
        work.then(
          () => this.showMessage(lateWord.done, { type: 'successful' }),
          error => this.#tellLate(AppFailure.from(error), lateWord),
        )
      }
    })
    const hide = this.showProgress(title, dismiss)
    try {
      return await Promise.race([work, left])
    } finally {
      hide()
    }
  }

  /** Changes something while the user waits, and tells them when it fails. Says whether it is done. */
  async change(
    work: Promise<unknown>,
    words: ResultMessages,
    { showsSuccess = false, title }: ChangeOptions = {},
  ): Promise<boolean> {
    try {
      await this.whileLoading(work, title, words)
    } catch (error) {
      this.showFailure(error, words.failed)
      return false
    }
    if (showsSuccess) this.showMessage(words.done, { type: 'successful' })
    return true
  }

  /** For work whose end only the caller knows. Ends with the function that it gives. */
  showProgress(title?: string, onLeave?: () => void): () => void {
    this.clearMessage()
    const id = ++this.#lastId
    const set = (dismiss?: () => void) =>
      this.#progress.next([...this.#progress.value.filter(other => other.id !== id), { id, title, dismiss }])
    const dismiss = () => {
      hide()
      onLeave?.()
    }
    let canLeave = false
    const removeBackHandler = this.backButton.add(() => canLeave && dismiss())
    const timer = setTimeout(() => {
      canLeave = true
      set(dismiss)
    }, patienceMs)
    const hide = () => {
      clearTimeout(timer)
      removeBackHandler()
      this.#progress.next(this.#progress.value.filter(other => other.id !== id))
    }
    set()
    return hide
  }

  /** Awaited like a page: gives the dialog's result, or undefined when the user just closes it. */
  dialog<Argument, Result>(
    Content: ComponentType<DialogProps<Argument, Result>>,
    argument: Argument,
    { isClosable = true, closesOnOutsideTap = isClosable, until }: DialogOptions = {},
  ): Promise<Result | undefined> {
    const overlay = { kind: 'dialog', frame: 'usual', isClosable, closesOnOutsideTap } as const
    return this.#open(overlay, Content as AnyDialog, argument, until) as Promise<Result | undefined>
  }

  /** Content that is a `FlexibleBottomSheet` has a frame of its own. */
  sheet<Argument, Result>(
    Content: ComponentType<DialogProps<Argument, Result>>,
    argument: Argument,
    { frame = 'usual' }: { readonly frame?: Overlay['frame'] } = {},
  ): Promise<Result | undefined> {
    const overlay = { kind: 'sheet', frame, isClosable: true, closesOnOutsideTap: true } as const
    return this.#open(overlay, Content as AnyDialog, argument) as Promise<Result | undefined>
  }

  showMessage(wanted: string, options: MessageOptions = {}): void {
    const { type = 'info', force = false, staticText = false, action, staysDuringWork } = options
    const message = staticText ? { text: wanted, type } : this.#fitting(wanted, type, force)
    const now = performance.now()
    if (message.text === this.#last.text && now - this.#last.at < repeatGuardMs) return
    this.#last = { text: message.text, at: now, page: this.#page }
    const fittingAction = action && message.text === wanted && { action }
    this.#message.next({ id: ++this.#lastId, ...message, ...fittingAction, staysDuringWork })
  }

  /** Says that something didn't work, in the feature's words. Who has left before it ended needn't hear of it. */
  showFailure(error: unknown, refusal: string, { force = false }: Pick<MessageOptions, 'force'> = {}): void {
    const failure = AppFailure.from(error)
    const { kind, code } = failure
    // What the demo can do may fail there as well, and for another reason than that it is the demo.
    const staticText = this.situation() === 'demo' && code !== 'NotSupportedInDemoMode'
    if (kind === 'unclear') this.showMessage(unknownOutcomeMessage(failure), { type: 'error', force: true })
    else if (kind !== 'cancelled') this.showMessage(refusal, { type: 'error', staticText, force })
  }

  /** By now the user does something else: what is said has to name what it is about. */
  #tellLate(failure: AppFailure, { done, failed }: ResultMessages): void {
    if (failure.kind === 'unclear') {
      this.showMessage(commonTexts.lateUnclearEndError(done), { type: 'error', force: true })
    } else {
      const isNameless = failed === commonTexts.somethingWentWrongError
      this.showFailure(failure, isNameless ? commonTexts.lateFailedError(done) : failed, { force: true })
    }
  }

  /**
   * Call this when the user taps. Returns a function that tells whether they are still in the same place: no other page,
   * dialog or sheet has opened since, and the page hasn't closed. Ask it after a wait, before opening anything.
   */
  rememberPlace(): () => boolean {
    const page = this.#page
    const overlays = this.#overlays.value
    return () => this.#page === page && this.#overlays.value.every(overlay => overlays.includes(overlay))
  }

  /** For what makes no sense without a connection: tells a user who has none, instead of letting them wait. */
  async runIfConnected(action: () => void | Promise<void>): Promise<void> {
    if (this.situation() === 'offline') this.showMessage(commonTexts.noInternetConnectionError)
    else await action()
  }

  hideMessage(id: number): void {
    if (this.#message.value?.id === id) this.#message.next(undefined)
  }

  /** For a new attempt: what was said of the last one is no longer true, or has to be said again. */
  clearMessage(): void {
    this.#last = nothingSaid
    if (this.#message.value && !this.#message.value.staysDuringWork) this.#message.next(undefined)
  }

  get #page(): OpenPage | undefined {
    return this.router.pages.value.at(-1)
  }

  #fitting(text: string, type: MessageType, force: boolean): { text: string; type: MessageType } {
    const situation = this.situation()
    // What has worked has worked, also in the demo, or when the signal is gone by now.
    if (type === 'successful') return { text, type }
    if (situation === 'demo') return { text: commonTexts.notSupportedInDemoModeError, type: 'info' }
    if (situation === 'offline' && !force) return { text: commonTexts.noInternetConnectionError, type: 'info' }
    return { text, type }
  }

  #open(
    look: Pick<Overlay, 'kind' | 'frame' | 'isClosable' | 'closesOnOutsideTap'>,
    Content: AnyDialog,
    argument: unknown,
    until?: Promise<unknown>,
  ): Promise<unknown> {
    // It would lie on the answers of what opens.
    if (this.#message.value?.action) this.#message.next(undefined)
    return new Promise(resolve => {
      const id = ++this.#lastId
      const removeBackHandler = this.backButton.add(() => look.isClosable && close())
      const close = (result?: unknown) => {
        if (!this.#overlays.value.some(overlay => overlay.id === id)) return
        this.#overlays.next(this.#overlays.value.filter(overlay => overlay.id !== id))
        removeBackHandler()
        resolve(result)
      }
      const overlay: Overlay = { ...look, id, page: this.#page, Content, argument, close }
      this.#overlays.next([...this.#overlays.value, overlay])
      until?.then(
        () => close(),
        () => close(),
      )
    })
  }

  /** What belongs to a page that has gone goes as well; a message also when another page covers its own. */
  #follow(pages: readonly OpenPage[]): void {
    for (const { page, close } of this.#overlays.value) if (page && !pages.includes(page)) close()
    if (this.#last.page === pages.at(-1)) return
    if (performance.now() - this.#last.at < breathMs) this.#last = { ...this.#last, page: pages.at(-1) }
    else if (this.#message.value) this.#message.next(undefined)
  }
}
