import { useCallback } from 'react'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'

/** Gives the way to change something while the user waits, who hears of it when it fails. */
export function useAttempt(): (work: Promise<void>, refusal: string) => Promise<void> {
  const feedback = useInstance(Feedback)
  return useCallback(
    async (work, refusal) => {
      try {
        await feedback.whileLoading(work)
      } catch (error) {
        if (AppFailure.from(error).kind !== 'cancelled') feedback.showMessage(refusal, { type: 'error' })
      }
    },
    [feedback],
  )
}
