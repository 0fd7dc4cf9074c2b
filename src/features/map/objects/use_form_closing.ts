import { useState } from 'react'
import { Feedback } from '../../../kernel/feedback'
import { useInstance } from '../../../kernel/page_context'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { objectsTexts as texts } from './objects_texts'

interface FormClosingOptions {
  /** The current save. Leaving during one asks whether to stop it, which keeps the form open with all its entries. */
  readonly saving: Promise<unknown> | undefined
  readonly stopSaving: () => void
  /** Whether the user would lose something. */
  readonly hasChanges: () => boolean
  /** Whether an earlier save had no clear result. */
  readonly mayBeSaved: () => boolean
  readonly question: { readonly title: string; readonly message: string; readonly action: string }
  readonly report: (step: 'cancelled' | 'discarded' | 'kept') => void
  readonly close: () => void
}

/**
 * Returns `leave`, which closes the sheet of a form. If the user would lose something, it asks first. If they stay, a sheet
 * that was pulled down opens again, with `sheetKey` as its new key.
 */
export function useFormClosing({
  saving,
  stopSaving,
  hasChanges,
  mayBeSaved,
  question,
  report,
  close,
}: FormClosingOptions) {
  const feedback = useInstance(Feedback)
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
