import { useCallback } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { CopySharedMapObjectUseCase } from './copy_shared_map_object_use_case'
import { MapObjectEditorBloc, type ReceivedSharedMapObject } from './map_object_editor_bloc'
import { trackSharedMarkerCopied } from './marker_events'
import { receivedMapObjectTexts as texts } from './received_map_object_texts'

/**
 * Returns a function that copies another user's object. If the user already has the same one, they first have to choose
 * another location for the copy.
 */
export function useSaveSharedMapObjectCopy(): (shared: ReceivedSharedMapObject, isDuplicate: boolean) => Promise<void> {
  const copies = useDependency(CopySharedMapObjectUseCase)
  const editor = useDependency(MapObjectEditorBloc)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  return useCallback(
    async (shared, isDuplicate) => {
      if (isDuplicate) {
        const isSoil = shared.tool?.mapToolCategory === 'soil'
        const question = isSoil ? texts.sameSoil : texts.sameObject
        if ((await feedback.dialog(ConfirmationDialog, question)) && !isSoil) editor.placeCopy(shared)
        return
      }
      const shown = editor.state.value
      const copying = copies.copy(shared).then(
        outcome => {
          if (shared.marker) trackSharedMarkerCopied(analytics, shared.marker)
          if (editor.state.value === shown) editor.close()
          feedback.showMessage(texts[outcome], { type: outcome === 'copied' ? 'successful' : 'error' })
        },
        error => feedback.showFailure(error, texts.notCopied),
      )
      // This promise rejects if the user stops waiting. The error can be ignored, since `copying` handles both success
      // and failure.
      await feedback.whileLoading(copying).catch(() => {})
    },
    [copies, editor, feedback, analytics],
  )
}
