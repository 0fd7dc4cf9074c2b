import { CircleAlert, RefreshCw } from 'lucide-react'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { SupportChatUseCase } from '../../domain/support_chat/support_chat_use_case'
import type { DependencyScope } from '../../kernel/dependency_injection'
import { useDependency } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { testAttributes } from '../../kernel/test_attributes'
import text from '../../theme/text.module.css'
import { PageFrame } from '../../widgets/frames/page_frame'
import { Icon } from '../../widgets/icons/icon'
import { ChatMessages } from './chat_messages'
import { ConnectingStrip, HandoverActionBar, HandoverStateChip, OfflineStrip } from './chat_parts'
import { DebugPanelTitle } from './debug/debug_panel_title'
import { MessageInput } from './message_input'
import { SupportChatBloc } from './support_chat_bloc'
import styles from './support_chat_page.module.css'
import { supportChatTexts as texts } from './support_chat_texts'

export const bindPageDependencies = (scope: DependencyScope) =>
  scope.bind(SupportChatBloc, get => new SupportChatBloc(get(SupportChatUseCase)))

/** The chat with the assistant and the agents of Support. */
export default function SupportChatPage() {
  return (
    <PageFrame title={<DebugPanelTitle title={texts.title} />} content="fills" banner={<Status />} bottom={<Foot />}>
      <ChatMessages />
    </PageFrame>
  )
}

function Status() {
  const bloc = useDependency(SupportChatBloc)
  const status = useValue(bloc.status)
  if (status.kind === 'offline') return <OfflineStrip />
  if (status.kind === 'connecting') return <ConnectingStrip />
  if (status.kind === 'answering') return <HandoverStateChip state={status.by} />
  return (
    <button
      type="button"
      className={styles.error}
      onClick={() => void bloc.chat.retry()}
      {...testAttributes('supportChat_error')}
    >
      <Icon of={CircleAlert} />
      <span role="alert" className={text.bodyMedium}>
        {texts.error[status.error]}
      </span>
      <Icon of={RefreshCw} />
    </button>
  )
}

/**
 * While the user is typing, the button for requesting an agent is hidden if the page is lower than this. The keyboard
 * covers most of a small phone, so this makes room for the messages.
 */
const minHeightPx = 520

function Foot() {
  const { chat, isInputLocked, status } = useDependency(SupportChatBloc)
  const isOffline = useValue(status).kind === 'offline'
  const isLocked = useValue(isInputLocked)
  const state = useValue(chat.handoverState)
  const [isTyping, setIsTyping] = useState(false)
  const foot = useRef<HTMLDivElement>(null)
  const isLow = useIsLow(foot)
  return (
    <>
      <div ref={foot} />
      {!(isTyping && isLow) && (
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

/** Whether the page around an element has little height left. */
function useIsLow(inside: RefObject<HTMLElement | null>): boolean {
  const [isLow, setIsLow] = useState(false)
  useEffect(() => {
    const page = inside.current?.closest('main')
    if (!page) return
    const watch = new ResizeObserver(() => setIsLow(page.clientHeight < minHeightPx))
    watch.observe(page)
    return () => watch.disconnect()
  }, [inside])
  return isLow
}
