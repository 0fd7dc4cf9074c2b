import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { LocalMessageModel } from '../../domain/messages/local_message_model'
import { MessageCenterUseCase } from '../../domain/messages/message_center_use_case'
import { Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { QuestionDialog } from '../../widgets/frames/question_dialog'
import { messagesTexts as texts } from './messages_texts'

interface Removal {
  readonly onAnswer?: (isSure: boolean) => void
  /** Also when nobody waits for it any more. */
  readonly onRemoved?: () => void
}

/** What can be done with a message, in the list and while it is read. */
export function useMessageActions() {
  const center = useInstance(MessageCenterUseCase)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)

  const attempt = async (work: Promise<void>, done: string, failed: string) => {
    try {
      await feedback.whileLoading(work, undefined, { done, failed })
    } catch (error) {
      feedback.showFailure(error, failed)
    }
  }
  return {
    read: (message: LocalMessageModel) =>
      attempt(center.markRead(message), texts.messageCenterRead, texts.messageCenterReadError),
    readAll: async () => {
      await attempt(center.markAllRead(), texts.messageCenterRead, texts.messageCenterReadAllError)
      analytics.track('Notification - Mark All as Read')
    },
    /** Asks first. */
    remove: async (message: LocalMessageModel, { onAnswer, onRemoved }: Removal = {}) => {
      const isSure = await feedback.dialog(QuestionDialog, {
        title: texts.messageCenterDeleteAlertTitle,
        message: texts.messageCenterDeleteAlertSubtitle(message.title),
        action: texts.messageCenterDelete,
        tone: 'danger',
      })
      onAnswer?.(isSure === true)
      if (!isSure) return
      const removing = center.deleteMessage(message).then(onRemoved)
      await attempt(removing, texts.messageCenterDeleted, texts.messageCenterDeleteError)
    },
  }
}
