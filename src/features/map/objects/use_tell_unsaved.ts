import { useCallback } from 'react'
import { MapObjectsUseCase } from '../../../domain/map_objects/map_objects_use_case'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { useInstance } from '../../../kernel/page_context'
import { objectsTexts as texts } from './objects_texts'

/** Says that something wasn't saved. To try again is no help when another phone has changed or deleted it meanwhile. */
export function useTellUnsaved(): (error: unknown, words: string) => void {
  const feedback = useInstance(Feedback)
  const objects = useInstance(MapObjectsUseCase)
  return useCallback(
    (error, words) => {
      const isOld = AppFailure.from(error).code === 'MarkerNotFound'
      if (isOld) objects.reload()
      feedback.showFailure(error, isOld ? texts.changedElsewhere : words)
    },
    [feedback, objects],
  )
}
