import { useState } from 'react'
import { Feedback } from '../../../kernel/feedback'
import { useInstance } from '../../../kernel/page_context'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { objectsTexts as texts } from './objects_texts'

interface Leaving {
  /** Who leaves in the middle of saving is asked whether to stop that. Then the form is as it was. */
  readonly isSaving: boolean
  readonly stopSaving: () => void
  /** Whether the user would lose something. */
  readonly hasChanges: () => boolean
  readonly question: { readonly title: string; readonly message: string; readonly action: string }
  readonly report: (step: 'cancelled' | 'discarded' | 'kept') => void
  readonly close: () => void
}

/** Closes the sheet of a form. Who would lose something is asked; a sheet that was pulled down by mistake rises again. */
export function useLeaving({ isSaving, stopSaving, hasChanges, question, report, close }: Leaving) {
  const feedback = useInstance(Feedback)
  const [risen, setRisen] = useState(0)
  const leave = async (how: 'pulled' | 'back') => {
    const stay = () => {
      if (how === 'pulled') setRisen(count => count + 1)
    }
    if (isSaving) {
      stay()
      if (await feedback.dialog(QuestionDialog, texts.stopSaving)) stopSaving()
      return
    }
    report('cancelled')
    if (hasChanges()) {
      const isSure = await feedback.dialog(QuestionDialog, { ...question, tone: 'danger' })
      report(isSure ? 'discarded' : 'kept')
      if (!isSure) return stay()
    }
    close()
  }
  return { risen, leave: (how: 'pulled' | 'back') => void leave(how) }
}
