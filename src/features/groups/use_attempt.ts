import { useCallback } from 'react'
import { Feedback, type LateWord } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'

/** Gives the way to change something while the user waits, who hears of it when it fails. Says whether it is done. */
export function useAttempt(): (work: Promise<void>, words: LateWord) => Promise<boolean> {
  const feedback = useInstance(Feedback)
  return useCallback(
    async (work, words) => {
      try {
        await feedback.whileLoading(work, undefined, words)
        return true
      } catch (error) {
        feedback.showFailure(error, words.failed)
        return false
      }
    },
    [feedback],
  )
}
