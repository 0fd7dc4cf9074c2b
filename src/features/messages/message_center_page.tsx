import { BellOff } from 'lucide-react'
import { useState } from 'react'
import { useStoredServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { hasUnreadMessages } from '../../domain/messages/local_message_model'
import { MessageCenterUseCase } from '../../domain/messages/message_center_use_case'
import { SpecialModeUseCase } from '../../domain/session/demo_mode/special_mode_use_case'
import { NotificationPermissionPrompt } from '../../domain/session/notification_permission_prompt'
import { useDependency, useOnPageOpen } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { PushNotificationService } from '../../platform/push_service'
import text from '../../theme/text.module.css'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import { VirtualList } from '../../widgets/frames/virtual_list'
import { LoadableRowsView } from '../../widgets/states/loadable_rows_view'
import { MessageCenterLoadingWidget } from '../../widgets/states/skeletons'
import { Button } from '../../widgets/touch/button'
import styles from './message_center_page.module.css'
import { MessageRow } from './message_row'
import { messagesTexts as texts } from './messages_texts'
import { useMessageCenterActions } from './use_message_center_actions'

/** The inbox: the list of the user's messages. */
export default function MessageCenterPage() {
  const center = useDependency(MessageCenterUseCase)
  const analytics = useDependency(AnalyticsUseCase)
  const messages = useStoredServerData(center.request, center.messages)
  const { readAll } = useMessageCenterActions()

  useOnPageOpen(() => analytics.track('Notification'))
  useBackNavigationAnalytics('Inbox_Back')
  const loadAgain = (event: string) => () => {
    analytics.track(event)
    void center.request.reload()
  }
  const isReadAllShown = Boolean(messages.data?.length)
  return (
    <PageFrame
      title={texts.messageCenterTitle}
      banner={<ModeBanner />}
      onRefresh={() => center.request.refresh()}
      bottom={
        isReadAllShown && (
          <Button disabled={!hasUnreadMessages(messages.data)} onClick={() => void readAll()}>
            {texts.messageCenterReadAll}
          </Button>
        )
      }
    >
      <NotificationOffer />
      <LoadableRowsView
        value={messages}
        failed={texts.messageCenterLoadError}
        image={BellOff}
        skeleton={<MessageCenterLoadingWidget />}
        onRetry={loadAgain('Inbox_Try Again')}
        empty={{
          title: texts.messageCenterEmptyTitle,
          message: texts.messageCenterEmptyHint,
          action: { label: texts.actionRefresh, onTap: loadAgain('Inbox_Refresh') },
        }}
      >
        {all => (
          <VirtualList all={all} keyOf={({ id }) => id}>
            {message => <MessageRow message={message} />}
          </VirtualList>
        )}
      </LoadableRowsView>
    </PageFrame>
  )
}

/** Offers to turn on notifications if the user hasn't decided yet. */
function NotificationOffer() {
  const question = useDependency(NotificationPermissionPrompt)
  const push = useDependency(PushNotificationService)
  const isDemo = useObservableValue(useDependency(SpecialModeUseCase).mode) === 'demo'
  const [isOpen, setIsOpen] = useState(question.isUnanswered)
  if (!isOpen || isDemo) return null
  const ask = async () => {
    await question.ask()
    setIsOpen(question.isUnanswered)
    push.setNotificationsEnabled(true)
  }
  return (
    <div className={styles.offer}>
      <span className={text.bodyMedium}>{texts.notificationsOff}</span>
      <Button look="outlined" onClick={() => void ask()}>
        {texts.notificationsAsk}
      </Button>
    </div>
  )
}
