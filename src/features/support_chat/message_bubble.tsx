import { Clock } from 'lucide-react'
import type { ReactNode } from 'react'
import type { ChatMessageModel } from '../../domain/support_chat/chat_message'
import screenReader from '../../theme/screen_reader_only.module.css'
import text from '../../theme/text.module.css'
import { fromMillisecondsSinceEpoch, localDateTime } from '../../utils/camera_time'
import { formatShortTimeOfDay } from '../../utils/date_formats'
import { Icon } from '../../widgets/icons/icon'
import { Spinner } from '../../widgets/touch/spinner'
import { Avatar, ChatSystemMessage, FeedbackRow, TypingDots } from './chat_parts'
import { MarkdownView } from './markdown_view'
import styles from './message_bubble.module.css'
import { supportChatTexts as texts } from './support_chat_texts'

interface MessageBubbleProps {
  readonly message: Pick<ChatMessageModel, 'text' | 'timestampMs' | 'sender'> & Partial<ChatMessageModel>
  readonly onFeedback?: ((isPositive: boolean) => Promise<void>) | undefined
  /** Whether the message is stored on the phone, so that it's also sent if the app is closed. */
  readonly isStored?: boolean
  /** Shown in place of the text. */
  readonly children?: ReactNode
}

/** One message with its sender and time. */
export function MessageBubble({ message, isStored = true, onFeedback, children }: MessageBubbleProps) {
  const { sender, text: words, isStreaming = false, agentName = texts.liveAgent, delivery } = message
  if (sender === 'system') return <ChatSystemMessage systemKey={message.systemKey} words={words} />
  const isUser = sender === 'user'
  const name = sender === 'support' ? texts.botName : agentName
  return (
    <div className={styles.message} data-sender={sender} data-wide={children !== undefined}>
      {!isUser && <Avatar of={sender === 'support' ? 'assistant' : 'person'} />}
      <div className={styles.body}>
        <p className={isUser ? screenReader.only : `${styles.name} ${text.labelMedium}`}>{isUser ? texts.you : name}</p>
        <div className={`${styles.bubble} ${text.bodyMedium}`}>
          {children ?? <Words message={message} name={name} />}
        </div>
        <div className={`${styles.foot} ${text.labelSmall}`}>
          {delivery && delivery !== 'sent' ? (
            <>
              <Icon of={Clock} size={16} />
              {isStored ? texts.waits : texts.waitsKeepOpen}
            </>
          ) : (
            formatShortTimeOfDay(localDateTime(fromMillisecondsSinceEpoch(message.timestampMs)))
          )}
          {onFeedback && !isStreaming && <FeedbackRow rating={message.feedbackRating} onFeedback={onFeedback} />}
        </div>
      </div>
    </div>
  )
}

function Words({ message, name }: { readonly message: MessageBubbleProps['message']; readonly name: string }) {
  const { text: words, sender, isStreaming } = message
  if (isStreaming && words === '') {
    return <TypingDots label={sender === 'agent' ? texts.agentTyping(name) : texts.typing} />
  }
  if (sender === 'user') return <p className={styles.typed}>{words || '...'}</p>
  return (
    <>
      <MarkdownView text={words || '...'} />
      {isStreaming && <Spinner size={12} className={styles.ring} />}
    </>
  )
}
