import { Bell } from 'lucide-react'
import { hasUnreadMessages } from '../../domain/messages/local_message_model'
import { MessageCenterUseCase } from '../../domain/messages/message_center_use_case'
import { useDependency, useRouter } from '../../kernel/page_context'
import { preloadPage } from '../../kernel/route'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { IconButton } from '../../widgets/touch/button'
import { messageCenterRoute } from '../messages/messages_routes'
import styles from './cameras_page.module.css'
import { camerasTexts as texts } from './cameras_texts'

/** Opens the inbox. Has a dot if there are unread messages. */
export function InboxButton() {
  const router = useRouter()
  const isUnread = useObservableValue(useDependency(MessageCenterUseCase).messages, hasUnreadMessages)
  return (
    <IconButton
      icon={Bell}
      className={isUnread ? styles.unread : undefined}
      aria-label={isUnread ? texts.unreadMessages : texts.messages}
      onPointerDown={() => preloadPage(messageCenterRoute)}
      onClick={() => void router.push(messageCenterRoute)}
      {...getTestIdAttributes(isUnread ? 'deviceList_notifications_unread' : 'deviceList_notifications')}
    />
  )
}
