import { useCallback } from 'react'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { useCheckIfPageIsOnTop, useDependency } from '../../../kernel/page_context'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { MapObjectDeletedElsewhereError, MarkerPhotoUploadError } from './marker_form_bloc'
import { mapObjectTexts as texts } from './objects_texts'

/**
 * Returns a function that tells the user that an object wasn't saved. If another phone has deleted the object, the
 * function offers to save it as a new one, and returns true if the user accepts. If the user has opened another page in
 * the meantime, the function only shows a message.
 */
export function useMapObjectSaveErrorHandler(): (error: unknown, message: string) => Promise<boolean> {
  const feedback = useDependency(Feedback)
  const isOnTop = useCheckIfPageIsOnTop()
  return useCallback(
    async (error, message) => {
      const isHere = isOnTop()
      // If the user has opened another page, say what wasn't saved, even if the phone is offline. The usual message
      // would only say that there is no connection.
      const options = { force: !isHere }
      if (error instanceof MapObjectDeletedElsewhereError) {
        if (isHere) return Boolean(await feedback.dialog(ConfirmationDialog, texts.saveAnew))
        feedback.showFailure(error.cause, message, options)
      } else if (error instanceof MarkerPhotoUploadError) {
        // Not `showFailure`: even if it's unknown whether the photos have arrived, the marker certainly isn't saved.
        feedback.showMessage(texts.photosNotSent, { type: 'error', ...options })
      } else if (AppFailure.from(error).kind === 'unclear') {
        feedback.showMessage(isHere ? texts.unclear : texts.unclearElsewhere, { type: 'error', force: true })
      } else feedback.showFailure(error, message, options)
      return false
    },
    [feedback, isOnTop],
  )
}
