import { memo, useCallback, useRef, useState } from 'react'
import type { ChatMessageModel } from '../../domain/support_chat/chat_message'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { UserFolder } from '../../storage/user_folder'
import { ScreenReaderMessage } from '../../widgets/sorting/screen_reader_message'
import styles from './chat_messages.module.css'
import { UiElements } from './chat_parts'
import { MessageBubble } from './message_bubble'
import { SupportChatBloc } from './support_chat_bloc'
import { supportChatTexts as texts } from './support_chat_texts'
import { useAutoScrollToEnd } from './use_auto_scroll_to_end'

/** The conversation, with the newest message at the bottom. */
export function ChatMessages() {
  const bloc = useDependency(SupportChatBloc)
  const messages = useObservableValue(bloc.messages)
  const isAwaiting = useObservableValue(bloc.isAwaitingResponse)
  const agentName = useObservableValue(bloc.chat.agentTypingName)
  const scroller = useRef<HTMLDivElement>(null)
  useAutoScrollToEnd(scroller, messages.length)
  const state = useObservableValue(bloc.chat.handoverState)
  const isLooking = state === 'handoverPending' || state === 'agentConnecting'
  // Each time the app looks for an agent, the notice "connecting to an agent" is added to the conversation. Show only
  // the latest notice, and only while the app is still looking.
  const latestSearchNotice = isLooking
    ? messages.findLast(({ systemKey }) => systemKey === 'connectingToAgent')
    : undefined
  const isEarlierSearch = (message: ChatMessageModel) =>
    message.systemKey === 'connectingToAgent' && message !== latestSearchNotice
  const isAgentTyping = agentName !== undefined && messages.at(-1)?.sender !== 'agent'

  return (
    <>
      <section
        ref={scroller}
        className={styles.scroller}
        aria-label={texts.conversation}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: keyboard users need the focus to scroll it
        tabIndex={0}
        onPointerCancel={closeKeyboard}
        {...getTestIdAttributes('supportChat_messages')}
      >
        <div className={styles.list}>
          {messages.map(message => !isEarlierSearch(message) && <Message key={message.id} message={message} />)}
          {isAwaiting && agentName === undefined && <Typing sender="support" />}
          {isAgentTyping && <Typing sender="agent" agentName={agentName} />}
        </div>
      </section>
      <LastAnswer messages={messages} />
    </>
  )
}

/** Closes the phone's keyboard when the user starts scrolling, to make room for reading. */
function closeKeyboard(): void {
  const { activeElement } = document
  if (activeElement instanceof HTMLInputElement) activeElement.blur()
}

const Message = memo(({ message }: { readonly message: ChatMessageModel }) => {
  const { chat } = useDependency(SupportChatBloc)
  const feedback = useDependency(Feedback)
  // The messages of a guest can't be restored after a restart.
  const { isRemembered } = useDependency(UserFolder)
  const isStored = useObservableValue(chat.isStored) && isRemembered
  const { id, sender, isStreaming, uiElements = [] } = message
  const rate = useCallback(
    (isPositive: boolean) =>
      chat.submitMessageFeedback(id, isPositive).catch(error => feedback.showFailure(error, texts.ratingFailed)),
    [chat, feedback, id],
  )
  return (
    <div className={styles.item}>
      <MessageBubble message={message} isStored={isStored} onFeedback={sender === 'support' ? rate : undefined} />
      {!isStreaming && <UiElements elements={uiElements} onSelected={value => void chat.sendMessage(value)} />}
    </div>
  )
})

function Typing(who: Pick<ChatMessageModel, 'sender' | 'agentName'>) {
  const [timestampMs] = useState(Date.now)
  return <MessageBubble message={{ ...who, text: '', timestampMs, isStreaming: true }} />
}

const markdownCharacters = /[*#`|>_]/g

const announcementOf = ({ systemKey, text }: ChatMessageModel) =>
  systemKey ? texts.system[systemKey] : text.replace(markdownCharacters, '')

/** Announces answers to screen readers once they are complete, not each streamed part. */
function LastAnswer({ messages }: { readonly messages: readonly ChatMessageModel[] }) {
  const last = messages.findLast(({ sender, isStreaming }) => sender !== 'user' && !isStreaming)
  const [openedWith] = useState(last?.id)
  return <ScreenReaderMessage text={last && last.id !== openedWith ? announcementOf(last) : ''} />
}
