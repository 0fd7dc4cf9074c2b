import type { ComponentType } from 'react'
import { BehaviorSubject, merge, type Observable } from 'rxjs'
import type { BackButtonHandlerStack } from './back_button'
import { commonTexts } from './common_texts'
import { AppFailure } from './failure'
import type { PageStackEntry } from './page_stack_entry'
import type { Router } from './router'
import type { ObservableValue } from './state'

/** Props of every dialog and sheet: the argument from its opener, and a function that closes it with a result. */
export interface DialogProps<Argument = void, Result = void> {
  readonly argument: Argument
  readonly close: (result?: Result) => void
}

type AnyDialog = ComponentType<DialogProps<unknown, unknown>>

/**
 * A dialog or sheet. It belongs to the page that was on top when it opened: it uses that page's scope and closes with
 * it.
 */
export interface DialogOrSheet {
  readonly id: number
  readonly kind: 'dialog' | 'sheet'
  readonly page: PageStackEntry | undefined
  /** Whether the back button closes the dialog or sheet. */
  readonly isClosable: boolean
  readonly closesOnOutsideTap: boolean
  /** `own`: the content draws the sheet's frame itself. */
  readonly frame: 'usual' | 'own'
  readonly Content: AnyDialog
  readonly argument: unknown
  readonly close: (result?: unknown) => void
}

/**
 * Messages about the result of a change. They should say what was changed, since they may appear after the user has
 * stopped waiting.
 */
interface ResultMessages {
  readonly done: string
  readonly failed: string
}

/**
 * Progress indicator that blocks the screen while the user waits. `dismiss` closes it, and is undefined until the user
 * is allowed to stop waiting.
 */
export interface LoadingOverlayState {
  readonly id: number
  readonly title: string | undefined
  readonly dismiss: (() => void) | undefined
}

type MessageType = 'error' | 'successful' | 'info' | 'newConceptTooltip'

export interface ToastMessageAction {
  readonly label: string
  readonly onTap: () => void
}

export interface ToastMessageState {
  readonly id: number
  readonly text: string
  readonly type: MessageType
  readonly action?: ToastMessageAction | undefined
  readonly staysForFullTime: boolean
  readonly shownAt: number
}

export interface ToastMessageOptions {
  readonly type?: MessageType
  /**
   * Shows this text even if the phone is offline. By default, messages other than successes then only say that there is
   * no connection.
   */
  readonly force?: boolean
  /** Shows this text even offline and in demo mode, where a general message replaces all texts except successes. */
  readonly staticText?: boolean
  /** Button in the message. It is left out if the text is replaced, for example because the phone is offline. */
  readonly action?: ToastMessageAction
  /**
   * Shows the message for its full time, whatever the user or the app does meanwhile. Later messages appear below it
   * instead of replacing it. Set this for results of payments: they may arrive while the user is doing something else.
   */
  readonly staysForFullTime?: boolean
}

interface Announcement {
  readonly id: number
  readonly text: string
}

interface DialogOptions {
  /** If false, the back button and taps outside don't close the dialog. */
  readonly isClosable?: boolean
  /**
   * Whether a tap outside closes the dialog. Set this to false for editors, where an accidental tap would discard
   * changes.
   */
  readonly closesOnOutsideTap?: boolean
  /** Closes the dialog without a result when this promise settles, since the user has nothing left to decide then. */
  readonly until?: Promise<unknown> | undefined
}

interface ChangeOptions {
  /** Always shows a message about success. By default, it only appears if the user has stopped waiting. */
  readonly showsSuccess?: boolean
  /** Text beside the progress indicator that says what is being done, for changes that may take a while. */
  readonly title?: string
}

const repeatGuardMs = 3000
/** A message that was shown this shortly before the user opens another page stays, since nobody can have read it. */
const minVisibleMs = 1000
/** After this time, the user can close the progress indicator and continue with something else. */
const dismissAfterMs = 5000
/** How long the text of an announcement can be found by screen readers. */
const announcementMs = 4000

/** Message if it's unknown whether a change was saved, because the connection or the server has failed. */
const getMessageForUnknownSaveOutcome = ({ status }: AppFailure): string =>
  status === undefined ? commonTexts.unclearEndError : commonTexts.unclearOutageError

/** Returns the message about a failed change: `refusal`, unless the kind of failure needs another one. */
export function getFailureMessage(failure: AppFailure, refusal: string): string {
  if (failure.kind === 'unclear') return getMessageForUnknownSaveOutcome(failure)
  if (failure.deviceRefusal) return commonTexts.deviceRefusals[failure.deviceRefusal]()
  return failure.explanation ?? refusal
}

/** Shows progress, dialogs, sheets and messages. */
export class Feedback {
  readonly #overlays = new BehaviorSubject<readonly DialogOrSheet[]>([])
  readonly #progress = new BehaviorSubject<readonly LoadingOverlayState[]>([])
  readonly #messages = new BehaviorSubject<readonly ToastMessageState[]>([])
  readonly #announcement = new BehaviorSubject<Announcement | undefined>(undefined)
  /** Whether the user has tapped anything or gone back since the last message. Scrolling and typing don't count. */
  #hasUserActed = false
  #lastId = 0

  constructor(
    private readonly backButton: BackButtonHandlerStack,
    private readonly router: Router,
    /** Whether the app is offline or in demo mode. If so, most error messages only give this reason. */
    private readonly situation: () => 'demo' | 'offline' | 'usual',
    clicks: Observable<unknown>,
  ) {
    router.pages.subscribe(pages => this.#onPagesChanged(pages))
    merge(clicks, backButton.presses).subscribe(() => {
      this.#hasUserActed = true
    })
  }

  get overlays(): ObservableValue<readonly DialogOrSheet[]> {
    return this.#overlays
  }

  get progress(): ObservableValue<readonly LoadingOverlayState[]> {
    return this.#progress
  }

  get messages(): ObservableValue<readonly ToastMessageState[]> {
    return this.#messages
  }

  get announcement(): ObservableValue<Announcement | undefined> {
    return this.#announcement
  }

  /**
   * Blocks the screen until the work settles. After some seconds, the user can stop waiting. The method then rejects
   * with `cancelled`, so that the caller doesn't continue. The work itself goes on, and `messages` report its result. If
   * it mustn't go on, pass a function that starts it: its signal is aborted then.
   */
  async whileLoading<T>(
    work: Promise<T> | ((signal: AbortSignal) => Promise<T>),
    title?: string,
    messages?: ResultMessages,
  ): Promise<T> {
    const abortController = new AbortController()
    const working = typeof work === 'function' ? work(abortController.signal) : work
    let dismiss = () => {}
    const dismissed = new Promise<never>((_, reject) => {
      dismiss = () => {
        reject(new AppFailure('cancelled', 'The user has stopped waiting'))
        abortController.abort()
        if (!messages) return
        working.then(
          () => this.showMessage(messages.done, { type: 'successful' }),
          error => this.#showLateFailure(AppFailure.from(error), messages),
        )
      }
    })
    const hide = this.showProgress(title, dismiss)
    try {
      return await Promise.race([working, dismissed])
    } finally {
      hide()
    }
  }

  /** Waits for a change and reports its failure. Resolves to whether it succeeded. */
  async change(
    work: Promise<unknown>,
    messages: ResultMessages,
    { showsSuccess = false, title }: ChangeOptions = {},
  ): Promise<boolean> {
    try {
      await this.whileLoading(work, title, messages)
    } catch (error) {
      this.showFailure(error, messages.failed)
      return false
    }
    if (showsSuccess) this.showMessage(messages.done, { type: 'successful' })
    return true
  }

  /** Shows progress. Returns a function that hides it. */
  showProgress(title?: string, onDismiss?: () => void): () => void {
    this.clearMessage()
    const id = ++this.#lastId
    const set = (dismiss?: () => void) =>
      this.#progress.next([...this.#progress.value.filter(other => other.id !== id), { id, title, dismiss }])
    const dismiss = () => {
      hide()
      onDismiss?.()
    }
    let canDismiss = false
    const removeBackHandler = this.backButton.add(() => canDismiss && dismiss())
    const timer = setTimeout(() => {
      canDismiss = true
      set(dismiss)
    }, dismissAfterMs)
    const hide = () => {
      clearTimeout(timer)
      removeBackHandler()
      this.#progress.next(this.#progress.value.filter(other => other.id !== id))
    }
    set()
    return hide
  }

  /** Opens a dialog. Resolves to its result, or to undefined if the user closes it. */
  dialog<Argument, Result>(
    Content: ComponentType<DialogProps<Argument, Result>>,
    argument: Argument,
    { isClosable = true, closesOnOutsideTap = isClosable, until }: DialogOptions = {},
  ): Promise<Result | undefined> {
    const overlay = { kind: 'dialog', frame: 'usual', isClosable, closesOnOutsideTap } as const
    return this.#open(overlay, Content as AnyDialog, argument, until) as Promise<Result | undefined>
  }

  /** Opens a sheet. Pass `frame: 'own'` if the content is a `FlexibleBottomSheet`. */
  sheet<Argument, Result>(
    Content: ComponentType<DialogProps<Argument, Result>>,
    argument: Argument,
    { frame = 'usual' }: { readonly frame?: DialogOrSheet['frame'] } = {},
  ): Promise<Result | undefined> {
    const overlay = { kind: 'sheet', frame, isClosable: true, closesOnOutsideTap: true } as const
    return this.#open(overlay, Content as AnyDialog, argument) as Promise<Result | undefined>
  }

  showMessage(requestedText: string, options: ToastMessageOptions = {}): void {
    const { type = 'info', force = false, staticText = false, action, staysForFullTime = false } = options
    const message = staticText ? { text: requestedText, type } : this.#adaptToSituation(requestedText, type, force)
    const shownAt = performance.now()
    const visible = this.#messages.value
    this.#hasUserActed = false
    if (visible.some(other => other.text === message.text && shownAt - other.shownAt < repeatGuardMs)) return
    const shownAction = action && message.text === requestedText && { action }
    const staying = visible.filter(other => other.staysForFullTime && other.text !== message.text)
    const id = ++this.#lastId
    this.#messages.next([...staying, { id, ...message, ...shownAction, staysForFullTime, shownAt }])
  }

  /** Tells screen reader users about a result that everyone else sees anyway. A visible message stays. */
  announce(text: string): void {
    const announcement = { id: ++this.#lastId, text }
    this.#announcement.next(announcement)
    setTimeout(() => {
      if (this.#announcement.value === announcement) this.#announcement.next(undefined)
    }, announcementMs)
  }

  /** Shows a message about a failure. Shows nothing for `cancelled`, which means that the user has stopped waiting. */
  showFailure(error: unknown, refusal: string, { force = false }: Pick<ToastMessageOptions, 'force'> = {}): void {
    const failure = AppFailure.from(error)
    const { kind, code } = failure
    // In demo mode, `showMessage` replaces error messages by one that says that the demo doesn't support the action.
    // That's only right for the error code `NotSupportedInDemoMode`, so show the text of other errors unchanged.
    const staticText = this.situation() === 'demo' && code !== 'NotSupportedInDemoMode'
    const text = getFailureMessage(failure, refusal)
    if (kind === 'unclear') this.showMessage(text, { type: 'error', force: true })
    else if (kind !== 'cancelled') this.showMessage(text, { type: 'error', staticText, force })
  }

  /**
   * Reports the failure of an action after the user has stopped waiting for it. The message has to say which action
   * has failed, since the user may be doing something else by now.
   */
  #showLateFailure(failure: AppFailure, { done, failed }: ResultMessages): void {
    if (failure.kind === 'unclear') {
      this.showMessage(commonTexts.lateUnclearEndError(done), { type: 'error', force: true })
    } else if (failure.deviceRefusal) {
      this.showMessage(commonTexts.lateFailedError(done), { type: 'error', force: true })
    } else {
      const isGeneralText = failed === commonTexts.somethingWentWrongError
      this.showFailure(failure, isGeneralText ? commonTexts.lateFailedError(done) : failed, { force: true })
    }
  }

  /**
   * Returns a function that tells whether the user is still in the same place: no other page, dialog or sheet has
   * opened since. Call it after an `await`, before opening anything.
   */
  rememberPlace(): () => boolean {
    const page = this.#page
    const overlays = this.#overlays.value
    return () => this.#page === page && this.#overlays.value.every(overlay => overlays.includes(overlay))
  }

  /** Runs the action. If the phone is offline, shows a message instead. */
  async runIfConnected(action: () => void | Promise<void>): Promise<void> {
    if (this.situation() === 'offline') this.showMessage(commonTexts.noInternetConnectionError)
    else await action()
  }

  hideMessage(id: number): void {
    this.#removeMessages(message => message.id === id)
  }

  /**
   * Removes the message about the previous attempt, and allows the same message again. Call this before a retry. Results
   * of payments stay: see `staysForFullTime`.
   */
  clearMessage(): void {
    this.#removeMessages(({ staysForFullTime }) => !staysForFullTime)
  }

  get #page(): PageStackEntry | undefined {
    return this.router.pages.value.at(-1)
  }

  #removeMessages(isRemoved: (message: ToastMessageState) => boolean): void {
    const { value } = this.#messages
    if (value.some(isRemoved)) this.#messages.next(value.filter(message => !isRemoved(message)))
  }

  #adaptToSituation(text: string, type: MessageType, force: boolean): { text: string; type: MessageType } {
    const situation = this.situation()
    // In demo mode or offline, say so instead of showing the given text. Success messages stay as they are.
    if (type === 'successful') return { text, type }
    if (situation === 'demo') return { text: commonTexts.notSupportedInDemoModeError, type: 'info' }
    if (situation === 'offline' && !force) return { text: commonTexts.noInternetConnectionError, type: 'info' }
    return { text, type }
  }

  #open(
    options: Pick<DialogOrSheet, 'kind' | 'frame' | 'isClosable' | 'closesOnOutsideTap'>,
    Content: AnyDialog,
    argument: unknown,
    until?: Promise<unknown>,
  ): Promise<unknown> {
    // A message that contains a button would cover the buttons of the dialog, so hide it.
    this.#removeMessages(({ action }) => action !== undefined)
    return new Promise(resolve => {
      const id = ++this.#lastId
      const removeBackHandler = this.backButton.add(() => options.isClosable && close())
      const close = (result?: unknown) => {
        if (!this.#overlays.value.some(overlay => overlay.id === id)) return
        this.#overlays.next(this.#overlays.value.filter(overlay => overlay.id !== id))
        removeBackHandler()
        resolve(result)
      }
      const overlay: DialogOrSheet = { ...options, id, page: this.#page, Content, argument, close }
      this.#overlays.next([...this.#overlays.value, overlay])
      until?.then(
        () => close(),
        () => close(),
      )
    })
  }

  /**
   * Closes the dialogs of closed pages. Hides the message if the user has gone on to another page, but not if the app
   * has changed the page by itself: on a slow phone, pages may close long after the message that says why.
   */
  #onPagesChanged(pages: readonly PageStackEntry[]): void {
    for (const { page, close } of this.#overlays.value) if (page && !pages.includes(page)) close()
    const lastShownAt = this.#messages.value.at(-1)?.shownAt ?? 0
    if (this.#hasUserActed && performance.now() - lastShownAt >= minVisibleMs) this.clearMessage()
  }
}
