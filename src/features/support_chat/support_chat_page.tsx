/*
 * Lays out the support chat page: a status banner on top, the messages in the middle, and the
 * handover bar with the message input at the foot. Status and Foot both get SupportChatBloc
 * through useDependency, so registerPageDependencies has to bind it before they render. State
 * flows in through observables of the bloc and its chat, while taps and sent messages go back as
 * calls on bloc.chat. Only the typing flag and the measured page height are kept here.
 */
import { CircleAlert, RefreshCw, X } from 'lucide-react'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { SupportChatUseCase } from '../../domain/support_chat/support_chat_use_case'
import { useDependency } from '../../kernel/page_context'
import type { DependencyScope } from '../../kernel/scope'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import text from '../../theme/text.module.css'
import { PageFrame } from '../../widgets/frames/page_frame'
import { Icon } from '../../widgets/icons/icon'
import { ChatMessages } from './chat_messages'
import { ChatConnectingBanner, ChatNoInternetBanner, HandoverActionBar, HandoverStateChip } from './chat_parts'
import { SupportChatTitle } from './debug/support_chat_title'
import { MessageInput } from './message_input'
import { SupportChatBloc } from './support_chat_bloc'
import styles from './support_chat_page.module.css'
import { supportChatTexts as texts } from './support_chat_texts'

export const registerPageDependencies = (scope: DependencyScope) =>
  scope.bind(SupportChatBloc, get => new SupportChatBloc(get(SupportChatUseCase)))

/** The chat with the assistant and the agents of Support. */
export default function SupportChatPage() {
  return (
    <PageFrame title={<SupportChatTitle title={texts.title} />} content="fills" banner={<Status />} bottom={<Foot />}>
      <ChatMessages />
    </PageFrame>
  )
}

/**
 * Goes through the kinds in order. After offline, connecting and answering are ruled out, the type
 * of the status is narrowed to the one that carries `error`, which the code below relies on.
 */
function Status() {
  const bloc = useDependency(SupportChatBloc)
  const status = useObservableValue(bloc.status)
  if (status.kind === 'offline') return <ChatNoInternetBanner />
  if (status.kind === 'connecting') return <ChatConnectingBanner />
  if (status.kind === 'answering') return <HandoverStateChip state={status.by} />
  // These errors name another button that tries again. A tap on the error itself only closes it.
  const isOnlyClosed = status.error === 'handoverFailed' || status.error === 'cancelHandoverFailed'
  return (
    <button
      type="button"
      className={styles.error}
      onClick={() => void bloc.chat.retry()}
      {...getTestIdAttributes('supportChat_error')}
    >
      <Icon of={CircleAlert} />
      <span role="alert" className={text.bodyMedium}>
        {texts.error[status.error]}
      </span>
      <Icon of={isOnlyClosed ? X : RefreshCw} />
    </button>
  )
}

/**
 * Minimum height of the page for showing the button that requests an agent while the user is typing. On smaller
 * phones, the messages need this space.
 */
const minHeightPx = 520

function Foot() {
  // When offline, both handover callbacks become undefined, while onSend stays in place. Whether
  // the input is locked is decided by the bloc alone.
  const { chat, isInputLocked, status } = useDependency(SupportChatBloc)
  const isOffline = useObservableValue(status).kind === 'offline'
  const isLocked = useObservableValue(isInputLocked)
  const state = useObservableValue(chat.handoverState)
  const [isTyping, setIsTyping] = useState(false)
  // Marks an empty div that stays mounted even while the action bar is hidden, so the page height
  // can still be measured from it.
  const foot = useRef<HTMLDivElement>(null)
  const isPageShort = useIsPageShort(foot)
  return (
    <>
      <div ref={foot} />
      {!(isTyping && isPageShort) && (
        <HandoverActionBar
          state={state}
          onTalkToHuman={isOffline ? undefined : () => chat.requestHandover()}
          onCancel={isOffline ? undefined : () => chat.cancelHandover()}
        />
      )}
      <MessageInput isLocked={isLocked} onSend={words => chat.sendMessage(words)} onTyping={setIsTyping} />
    </>
  )
}

/** Whether the page that contains the element is less than `minHeightPx` high. */
function useIsPageShort(inside: RefObject<HTMLElement | null>): boolean {
  // Starts as false, so the bar is shown until the first measurement. If no `main` surrounds the
  // element, it stays false.
  const [isLow, setIsLow] = useState(false)
  useEffect(() => {
    const page = inside.current?.closest('main')
    if (!page) return
    // A ResizeObserver also reports once when observing begins, so no separate first measurement
    // is needed. The comparison is strict: 519 px counts as short, 520 px doesn't.
    const observer = new ResizeObserver(() => setIsLow(page.clientHeight < minHeightPx))
    observer.observe(page)
    return () => observer.disconnect()
  }, [inside])
  return isLow
}
