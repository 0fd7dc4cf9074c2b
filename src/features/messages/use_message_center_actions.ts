import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { LocalMessageModel } from '../../domain/messages/local_message_model'
import { MessageCenterUseCase } from '../../domain/messages/message_center_use_case'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { messagesTexts as texts } from './messages_texts'

interface Removal {
  readonly onAnswer?: (isSure: boolean) => void
  /** Called when the message has been deleted, even if the user has stopped waiting for the deletion. */
  readonly onRemoved?: () => void
}

/** Returns functions that mark messages as read or delete them, and tell the user about the result. */
export function useMessageCenterActions() {
  const center = useDependency(MessageCenterUseCase)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)

  return {
    read: (message: LocalMessageModel) =>
      feedback.change(center.markRead(message), {
        done: texts.messageCenterReadDone(message.title),
        failed: texts.messageCenterReadError(message.title),
      }),
    readAll: async () => {
      await feedback.change(center.markAllRead(), {
        done: texts.messageCenterReadAllDone,
        failed: texts.messageCenterReadAllError,
      })
      analytics.track('Notification - Mark All as Read')
    },
    remove: async (message: LocalMessageModel, { onAnswer, onRemoved }: Removal = {}) => {
      const isSure = await feedback.dialog(ConfirmationDialog, {
        title: texts.messageCenterDeleteAlertTitle,
        message: texts.messageCenterDeleteAlertSubtitle(message.title),
        action: texts.messageCenterDelete,
        tone: 'danger',
      })
      onAnswer?.(isSure === true)
      if (!isSure) return
      const removing = center.deleteMessage(message).then(onRemoved)
      await feedback.change(removing, {
        done: texts.messageCenterDeleted(message.title),
        failed: texts.messageCenterDeleteError(message.title),
      })
    },
  }
}
