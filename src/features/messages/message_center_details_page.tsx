import { BellOff, Trash2 } from 'lucide-react'
import { useEffect } from 'react'
import { useAsyncData } from '../../cloud/use_async_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { MessageCenterUseCase } from '../../domain/messages/message_center_use_case'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useOnPageOpen, usePageLeaveGuard } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { PushNotificationService } from '../../platform/push_service'
import text from '../../theme/text.module.css'
import { AppBar } from '../../widgets/frames/app_bar'
import { Icon } from '../../widgets/icons/icon'
import { LoadableView } from '../../widgets/states/loadable_view'
import { CenteredLoadingSpinner } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { IconButton } from '../../widgets/touch/button'
import { MessageBody } from './message_body'
import styles from './message_center_details_page.module.css'
import { formatMessageTime } from './message_time'
import { getMessageTypeIcon } from './message_type_icons'
import type { MessageDetailsArgs } from './messages_routes'
import { messagesTexts as texts } from './messages_texts'
import { useMessageCenterActions } from './use_message_center_actions'
import { useMessageLinkOpener } from './use_message_link_opener'

/** The page of a single message. */
export default function MessageCenterDetailsPage({ argument: { message }, close }: PageProps<MessageDetailsArgs>) {
  const { id, title, preview, type, isRead, sentAtMs } = message
  const center = useDependency(MessageCenterUseCase)
  const analytics = useDependency(AnalyticsUseCase)
  const push = useDependency(PushNotificationService)
  const feedback = useDependency(Feedback)
  const [content, load] = useAsyncData(() => push.loadContent(id), { freshForMs: Number.POSITIVE_INFINITY })
  const { remove } = useMessageCenterActions()
  const openLink = useMessageLinkOpener()

  const isMissing = content.status === 'failed' && content.error.status === 404
  useEffect(() => {
    if (!isMissing) return
    let isOpen = true
    void center.request.reload().then(() => {
      const all = center.messages.value
      if (!isOpen || !all || all.some(other => other.id === id)) return
      feedback.showMessage(texts.messageCenterGone(title), { staticText: true })
      close()
    })
    return () => {
      isOpen = false
    }
  }, [isMissing, center, feedback, id, title, close])

  const trackAccount = (step: string) => {
    if (type === 'account') analytics.track(`Inbox_Account Message_${step}`)
  }
  useOnPageOpen(() => {
    if (!isRead) center.markRead(message).catch(error => AppLogger.e(`Read message ${id} failed ${error}`, error))
  })
  usePageLeaveGuard(() => {
    trackAccount('Back')
    return true
  })
  const askToRemove = () => {
    trackAccount('Delete')
    const onAnswer = (isSure: boolean) =>
      analytics.track(`Inbox_Account Message_Delete_${isSure ? 'Delete' : 'Cancel'}`)
    void remove(message, { onAnswer, onRemoved: close })
  }
  return (
    <main className={styles.page}>
      <AppBar title={type ? texts.messageCenterType[type] : texts.messageCenterTitle}>
        <IconButton icon={Trash2} aria-label={texts.messageCenterDelete} onClick={askToRemove} />
      </AppBar>
      <div className={styles.content}>
        <header className={styles.head}>
          <Icon of={getMessageTypeIcon(type)} />
          <div>
            <h2 className={text.headlineSmall}>{title}</h2>
            <p className={`${styles.date} ${text.bodySmall}`}>{formatMessageTime(sentAtMs)}</p>
          </div>
        </header>
        {content.data === undefined && preview && <p className={`${styles.preview} ${text.bodyLarge}`}>{preview}</p>}
        <LoadableView
          value={content}
          skeleton={<CenteredLoadingSpinner />}
          failed={texts.messageCenterError}
          failedIcon={BellOff}
          onRetry={() => void load()}
        >
          {html => <MessageBody html={html} title={title} onLink={openLink} />}
        </LoadableView>
      </div>
    </main>
  )
}
