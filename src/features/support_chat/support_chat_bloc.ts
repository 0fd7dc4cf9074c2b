import { BehaviorSubject, combineLatest, distinctUntilChanged, map, throttleTime } from 'rxjs'
import type { ChatHandoverState } from '../../cloud/operations/support_chat'
import type { ChatMessageModel } from '../../domain/support_chat/chat_message'
import type { SupportChatErrorType, SupportChatUseCase } from '../../domain/support_chat/support_chat_use_case'
import { Disposables } from '../../kernel/disposables'
import { isShallowEqual, type Value } from '../../kernel/state'

/** The one line under the title: how things stand, or what the user should do about it. */
export type ChatStatus =
  | { readonly kind: 'error'; readonly error: SupportChatErrorType }
  | { readonly kind: 'offline' }
  | { readonly kind: 'connecting' }
  | { readonly kind: 'answering'; readonly by: ChatHandoverState }

/** As long as one of these stands under the title nobody writes an answer. */
const silences: readonly (SupportChatErrorType | undefined)[] = [
  'notAuthenticated',
  'authFailure',
  'connectionLost',
  'openElsewhere',
]

/** Answers come in many small pieces. To draw each of them would keep an old phone from anything else. */
const drawEveryMs = 80

/** The open chat: what shows of the conversation, which lives on when the page closes. */
export class SupportChatBloc {
  readonly #messages: BehaviorSubject<readonly ChatMessageModel[]>
  readonly #status = new BehaviorSubject<ChatStatus>({ kind: 'connecting' })
  readonly #isAnswering = new BehaviorSubject(false)
  readonly #isAwaiting = new BehaviorSubject(false)
  readonly #opened = new Disposables()

  constructor(readonly chat: SupportChatUseCase) {
    this.#messages = new BehaviorSubject(chat.messages.value)
    const calmly = throttleTime<readonly ChatMessageModel[]>(drawEveryMs, undefined, { leading: true, trailing: true })
    this.#opened.add(chat.messages.pipe(calmly).subscribe(messages => this.#messages.next(messages)))

    const isStreaming = chat.messages.pipe(
      map(messages => messages.some(message => message.isStreaming)),
      distinctUntilChanged(),
    )
    this.#opened.add(
      combineLatest([isStreaming, chat.awaited.pipe(), chat.handoverState.pipe(), chat.error.pipe()]).subscribe(
        ([isWriting, awaited, by, error]) => {
          const isTold = isWriting || silences.includes(error)
          this.#isAwaiting.next(awaited.length > 0 && !isTold && by === 'aiActive')
          this.#isAnswering.next(awaited.length > 0 || isWriting)
        },
      ),
    )
    this.#opened.add(
      combineLatest([chat.error.pipe(), chat.online.pipe(), chat.connection.pipe(), chat.handoverState.pipe()])
        .pipe(
          map(([error, isOnline, connection, by]): ChatStatus => {
            // Without a signal there's nothing that the user could do about it.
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
    this.#opened.add(() => chat.close())
  }

  get messages(): Value<readonly ChatMessageModel[]> {
    return this.#messages
  }

  get status(): Value<ChatStatus> {
    return this.#status
  }

  /** Nothing of the answer is there yet. */
  get isAwaitingResponse(): Value<boolean> {
    return this.#isAwaiting
  }

  /** The next question can wait until this one is answered. */
  get isInputLocked(): Value<boolean> {
    return this.#isAnswering
  }

  dispose(): void {
    this.#opened.dispose()
  }
}
