import { useMemo } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { MediaBatchOperation } from '../../domain/gallery/media_batch_operation'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { bulkMediaActionTexts } from './bulk_media_action_texts'
import { showBatchOperationProgress } from './operation_progress'
import type { TrashBloc } from './trash_bloc'
import { trashTexts as texts } from './trash_texts'

const actionTexts = {
  restore: {
    event: 'Restore',
    title: texts.deletedMediaRestoreTitle,
    message: texts.deletedMediaRestoreMessage,
    action: texts.actionRestore,
    tone: 'usual',
    running: texts.restoring,
    done: texts.restored,
    left: texts.notRestored,
    maybeDone: texts.maybeRestored,
  },
  remove: {
    event: 'Delete',
    title: texts.deletedMediaRemoveTitle,
    message: texts.deletedMediaRemoveMessage,
    action: texts.actionRemove,
    tone: 'danger',
    running: texts.removing,
    done: texts.removed,
    left: texts.notRemoved,
    maybeDone: texts.maybeRemoved,
  },
} as const

/**
 * Returns a function that restores the selected media or deletes them permanently, with a confirmation before and a
 * message afterwards.
 */
export function useTrashActions(trash: TrashBloc) {
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  return useMemo(() => {
    const { selection } = trash

    /**
     * Ends the selection. If the list is empty now, reloads it, since another phone may have deleted photos meanwhile. An
     * earlier reload would select these, too, after "select all".
     */
    const endSelection = () => {
      selection.end()
      if (trash.lists.value.data?.items.length === 0) void trash.request.reload()
    }

    const runAll = async (action: keyof typeof actionTexts) => {
      const { running, done, left, maybeDone } = actionTexts[action]
      const chosen = selection.countMedia()
      for (;;) {
        const operation = new MediaBatchOperation(selection.count)
        const failure = await showBatchOperationProgress(feedback, running, operation, trash.run(action, operation))
        const { isCancelled, total } = operation.status.value
        // The number of remaining items. Restored or deleted items are no longer selected.
        const { count } = selection
        // If another phone has put more media into the trash, the user hasn't agreed to change these. Don't offer a retry:
        // the next tap asks again, with the new number.
        if (count > total)
          return feedback.showMessage(`${left(selection.countMedia())}.`, { type: 'error', force: true })
        if (isCancelled && count > 0) return feedback.showMessage(texts.stopped(total - count), { force: true })
        if (failure?.explanation) {
          feedback.showMessage(failure.explanation, { type: 'error', force: true })
          selection.end()
          return void trash.request.reload()
        }
        if (count === 0) {
          endSelection()
          return feedback.showMessage(done(chosen), { type: 'successful' })
        }
        AppLogger.e('TrashBloc: operation failed', failure)
        const isUnclear = failure?.kind === 'unclear'
        const isWanted = await feedback.dialog(ConfirmationDialog, {
          title: (isUnclear ? maybeDone : left)(selection.countMedia()),
          message: isUnclear
            ? bulkMediaActionTexts.outcomeUnknown
            : texts.stillHere(count, failure?.kind === 'unreachable'),
          action: commonTexts.actionTryAgain,
          decline: commonTexts.actionClose,
        })
        if (!isWanted) return
      }
    }

    /**
     * Counts the selected media again, and deselects those of cameras that the user may only view. Resolves to whether
     * the user can be asked to confirm the action.
     */
    const checkSelection = async () => {
      try {
        const leftOut = await feedback.whileLoading(async signal => {
          await trash.updateTotal(signal)
          return trash.deselectProtected(signal)
        })
        if (leftOut.length > 0) feedback.showMessage(texts.protectedLeftOut(leftOut))
        else if (selection.count === 0) {
          feedback.showMessage(texts.deletedMediaNotFound, { type: 'error' })
          endSelection()
        }
        return leftOut.length === 0 && selection.count > 0
      } catch (error) {
        feedback.showFailure(error, texts.notCounted)
        return false
      }
    }

    return async (action: keyof typeof actionTexts) => {
      if (!(await checkSelection())) return
      const { event, title, message, action: verb, tone } = actionTexts[action]
      const mode = selection.chosen.value?.allUploadedUntil === undefined ? 'Select' : 'Select All'
      const { count } = selection
      const track = (step: string) =>
        analytics.track(`Deleted Media_${mode}_${event}${step}`, { 'Media Count in Trash Can': trash.total.value ?? 0 })
      track('')
      const question = { title: title(selection.countMedia()), message: message(count), action: verb, tone }
      const isWanted = await feedback.dialog(ConfirmationDialog, question)
      track(isWanted ? '_Confirm' : '_Cancel')
      if (isWanted) await runAll(action)
    }
  }, [trash, feedback, analytics])
}
