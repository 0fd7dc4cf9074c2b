import { useCallback } from 'react'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { useInstance, useIsOnTop } from '../../../kernel/page_context'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { ObjectGone } from './marker_form_bloc'
import { objectsTexts as texts } from './objects_texts'

/**
 * Says that something wasn't saved. What another phone has deleted meanwhile can be saved as a new one: true when the user
 * wants that.
 */
export function useTellUnsaved(): (error: unknown, words: string) => Promise<boolean> {
  const feedback = useInstance(Feedback)
  const isOnTop = useIsOnTop()
  return useCallback(
    async (error, words) => {
      // On another page the question would come out of nowhere. The form is still there to save it again.
      if (error instanceof ObjectGone && isOnTop())
        return Boolean(await feedback.dialog(QuestionDialog, texts.saveAnew))
      if (AppFailure.from(error).kind === 'unclear') feedback.showMessage(texts.unclear, { type: 'error', force: true })
      else feedback.showFailure(error, words)
      return false
    },
    [feedback, isOnTop],
  )
}
