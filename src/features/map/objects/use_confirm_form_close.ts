import { useState } from 'react'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { mapObjectTexts as texts } from './objects_texts'

interface FormClosingOptions {
  /**
   * The promise of the running save. If the user tries to close the form during a save, the app asks whether to stop
   * the save.
   */
  readonly saving: Promise<unknown> | undefined
  readonly stopSaving: () => void
  readonly hasChanges: () => boolean
  /**
   * Whether the server may have saved the object although the app got no clear response. The question before closing
   * then mentions this.
   */
  readonly mayBeSaved: () => boolean
  readonly question: { readonly title: string; readonly message: string; readonly action: string }
  readonly report: (step: 'cancelled' | 'discarded' | 'kept') => void
  readonly close: () => void
}

/**
 * Returns `leave`, which closes the sheet of a form. If the user would lose unsaved entries, `leave` asks first. If the
 * user pulls the sheet down but then decides to stay, `sheetKey` changes. Used as the sheet's React key, it makes the
 * sheet open again.
 */
export function useConfirmFormClose({
  saving,
  stopSaving,
  hasChanges,
  mayBeSaved,
  question,
  report,
  close,
}: FormClosingOptions) {
  const feedback = useDependency(Feedback)
  const [sheetKey, setSheetKey] = useState(0)
  const leave = async (how: 'pulled' | 'back') => {
    const reopenSheet = () => {
      if (how === 'pulled') setSheetKey(count => count + 1)
    }
    if (saving) {
      reopenSheet()
      if (await feedback.dialog(ConfirmationDialog, texts.stopSaving, { until: saving })) stopSaving()
      return
    }
    report('cancelled')
    if (hasChanges()) {
      const message = mayBeSaved() ? texts.discardUnclear : question.message
      const isSure = await feedback.dialog(ConfirmationDialog, { ...question, message, tone: 'danger' })
      report(isSure ? 'discarded' : 'kept')
      if (!isSure) return reopenSheet()
    }
    close()
  }
  return { sheetKey, leave: (how: 'pulled' | 'back') => void leave(how) }
}
