import { useCallback } from 'react'
import { Feedback } from '../../../kernel/feedback'
import { useInstance } from '../../../kernel/page_context'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { CopySharedUseCase } from './copy_shared_use_case'
import { MapWorkBloc, type SharedObject } from './map_work_bloc'
import { sharingTexts as texts } from './sharing_texts'

/** Makes another user's object one's own. The very same twice would lie under each other: the copy goes elsewhere first. */
export function useTakeOver(): (shared: SharedObject, isDouble: boolean) => Promise<void> {
  const copies = useInstance(CopySharedUseCase)
  const work = useInstance(MapWorkBloc)
  const feedback = useInstance(Feedback)
  return useCallback(
    async (shared, isDouble) => {
      if (isDouble) {
        const isSoil = shared.tool?.mapToolCategory === 'soil'
        const question = isSoil ? texts.sameSoil : texts.sameObject
        if ((await feedback.dialog(QuestionDialog, question)) && !isSoil) work.carryCopy(shared)
        return
      }
      try {
        const outcome = await feedback.whileLoading(copies.copy(shared))
        work.close()
        feedback.showMessage(texts[outcome], { type: outcome === 'copied' ? 'successful' : 'error' })
      } catch (error) {
        feedback.showFailure(error, texts.notCopied)
      }
    },
    [copies, work, feedback],
  )
}
