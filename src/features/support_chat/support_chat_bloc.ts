import { BehaviorSubject, combineLatest, distinctUntilChanged, map, throttleTime } from 'rxjs'
import type { ChatHandoverState } from '../../cloud/api_calls/support_chat'
import type { ChatMessageModel } from '../../domain/support_chat/chat_message'
import type { SupportChatErrorType, SupportChatUseCase } from '../../domain/support_chat/support_chat_use_case'
import { DisposableResources } from '../../kernel/disposables'
import { isShallowEqual, type ObservableValue } from '../../kernel/state'

/** The status line below the title. */
type ChatStatus =
  | { readonly kind: 'error'; readonly error: SupportChatErrorType }
  | { readonly kind: 'offline' }
  | { readonly kind: 'connecting' }
  | { readonly kind: 'answering'; readonly by: ChatHandoverState }

/**
 * How often a streamed answer is rendered. It arrives in many small parts, and rendering after each of them would block
 * an old phone.
 */
const renderIntervalMs = 80

/** State of the chat page. The conversation itself is in `SupportChatUseCase`, which outlives the page. */
export class SupportChatBloc {
  readonly #messages: BehaviorSubject<readonly ChatMessageModel[]>
  readonly #status = new BehaviorSubject<ChatStatus>({ kind: 'connecting' })
  readonly #isAnswering = new BehaviorSubject(false)
  readonly #isAwaiting = new BehaviorSubject(false)
  readonly #disposables = new DisposableResources()

  constructor(readonly chat: SupportChatUseCase) {
    this.#messages = new BehaviorSubject(chat.messages.value)
    const throttled = throttleTime<readonly ChatMessageModel[]>(renderIntervalMs, undefined, {
      leading: true,
      trailing: true,
    })
    this.#disposables.add(chat.messages.pipe(throttled).subscribe(messages => this.#messages.next(messages)))

    const isStreaming = chat.messages.pipe(
      map(messages => messages.some(message => message.isStreaming)),
      distinctUntilChanged(),
    )
    this.#disposables.add(
      combineLatest([
        isStreaming,
        chat.unansweredQuestions.pipe(),
        chat.handoverState.pipe(),
        chat.connection.pipe(),
      ]).subscribe(([isWriting, awaited, by, connection]) => {
        this.#isAwaiting.next(awaited.length > 0 && !isWriting && by === 'aiActive' && connection !== 'off')
        this.#isAnswering.next(awaited.length > 0 || isWriting)
      }),
    )
    this.#disposables.add(
      combineLatest([chat.error.pipe(), chat.online.pipe(), chat.connection.pipe(), chat.handoverState.pipe()])
        .pipe(
          map(([error, isOnline, connection, by]): ChatStatus => {
            // While the phone is offline, show that instead of an error, since retrying would be pointless.
            if (!isOnline && connection !== 'connected') return { kind: 'offline' }
            if (error) return { kind: 'error', error }
            const isDown = connection === 'connecting' || connection === 'pausing'
            return isDown ? { kind: 'connecting' } : { kind: 'answering', by }
          }),
          distinctUntilChanged((one, other) => isShallowEqual(one, other)),
        )
        .subscribe(status => this.#status.next(status)),
    )
    void chat.open()
    this.#disposables.add(() => chat.close())
  }

  get messages(): ObservableValue<readonly ChatMessageModel[]> {
    return this.#messages
  }

  get status(): ObservableValue<ChatStatus> {
    return this.#status
  }

  /**
   * Whether the user is waiting for the assistant's answer, and no part of it has arrived. False while the chat isn't
   * connected, for example because the phone is offline: no answer can arrive then.
   */
  get isAwaitingResponse(): ObservableValue<boolean> {
    return this.#isAwaiting
  }

  /** Whether the send button is disabled because the last question hasn't been answered yet. */
  get isInputLocked(): ObservableValue<boolean> {
    return this.#isAnswering
  }

  dispose(): void {
    this.#disposables.dispose()
  }
}
