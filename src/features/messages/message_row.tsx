import { Trash2 } from 'lucide-react'
import type { LocalMessageModel } from '../../domain/messages/local_message_model'
import { useRouter } from '../../kernel/page_context'
import { preloadPage } from '../../kernel/route'
import text from '../../theme/text.module.css'
import { ArrowIcon, ReadMessage } from '../../widgets/icons/assets/message_center'
import { Icon } from '../../widgets/icons/icon'
import { SwipeToActionRow } from '../../widgets/touch/swipe_row'
import styles from './message_row.module.css'
import { formatMessageTime } from './message_time'
import { getMessageTypeIcon } from './message_type_icons'
import { messageDetailsRoute } from './messages_routes'
import { messagesTexts as texts } from './messages_texts'
import { useMessageCenterActions } from './use_message_center_actions'

/** A message in the list. A swipe to the right marks it as read, a swipe to the left deletes it. */
export function MessageRow({ message }: { readonly message: LocalMessageModel }) {
  const { title, preview, type, isRead, sentAtMs } = message
  const router = useRouter()
  const { read, remove } = useMessageCenterActions()
  const toEnd = {
    content: (
      <span className={`${styles.action} ${text.labelMedium}`}>
        <Icon of={ReadMessage} />
        {texts.messageCenterRead}
      </span>
    ),
    color: '#008e00',
    onSwipe: () => void read(message),
  }
  const toStart = {
    content: (
      <span className={`${styles.action} ${text.labelMedium}`}>
        <Icon of={Trash2} />
        {texts.messageCenterDelete}
      </span>
    ),
    color: 'var(--error-container)',
    onSwipe: () => void remove(message),
  }
  return (
    <SwipeToActionRow toEnd={isRead ? undefined : toEnd} toStart={toStart}>
      <button
        type="button"
        className={styles.row}
        data-read={isRead}
        onPointerDown={() => preloadPage(messageDetailsRoute)}
        onClick={() => void router.push(messageDetailsRoute, { message })}
      >
        <span className={styles.dot}>{!isRead && <span role="img" aria-label={texts.unread} />}</span>
        <Icon of={getMessageTypeIcon(type)} />
        <span className={styles.words}>
          <span className={`${styles.title} ${text.titleMedium}`}>{title}</span>
          {preview && <span className={`${styles.preview} ${text.bodyMedium}`}>{preview}</span>}
          <span className={`${styles.date} ${text.bodySmall}`}>{formatMessageTime(sentAtMs)}</span>
        </span>
        <Icon of={ArrowIcon} className={styles.arrow} />
      </button>
    </SwipeToActionRow>
  )
}
