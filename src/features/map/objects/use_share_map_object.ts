import { useCallback } from 'react'
import { AppLogger } from '../../../diagnostics/app_logger'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { ShareSheet } from '../../../platform/share_sheet'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { ShareMapObjectUseCase } from './data/share_map_object_use_case'
import { MapObjectEditorBloc } from './map_object_editor_bloc'
import { mapObjectTexts as texts } from './objects_texts'

/**
 * Returns a function that shares the link to an object. If the phone has no share sheet, the function copies the link
 * instead.
 */
export function useShareMapObject(): (markerId: string, name: string) => Promise<void> {
  const sharing = useDependency(ShareMapObjectUseCase)
  const sheet = useDependency(ShareSheet)
  const feedback = useDependency(Feedback)
  const editor = useDependency(MapObjectEditorBloc)
  return useCallback(
    async (markerId, name) => {
      try {
        const { link, userName } = await feedback.whileLoading(sharing.linkTo(markerId))
        const message = texts.shareMessage(userName, name, link)
        let outcome = await sheet.shareText(message)
        // Browsers only open the share sheet right after a tap. Loading the link has taken too long for that, so the
        // user has to tap again.
        if (outcome === 'needsTap') {
          const question = { title: texts.readyToShare, message: texts.readyToShareText, action: texts.share }
          if (!(await feedback.dialog(ConfirmationDialog, question))) return
          outcome = await sheet.shareText(message)
        }
        if (outcome === 'done') return
        await navigator.clipboard.writeText(message)
        feedback.showMessage(texts.linkCopied, { type: 'successful' })
      } catch (error) {
        AppLogger.d(`Error sharing marker: ${error}`)
        const { isNotFound } = AppFailure.from(error)
        feedback.showFailure(error, isNotFound ? texts.deletedElsewhere : texts.notShared)
        // Shows the new version, which the user can share then.
        if (isNotFound) editor.reloadDetails()
      }
    },
    [sharing, sheet, feedback, editor],
  )
}
