import type { ReactNode } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import { dialogAndSheetTexts } from './dialog_and_sheet_texts'
import { DialogTextButton, PlainDialog } from './dialog_frames'

interface EditorDialogProps {
  readonly title: string
  readonly place?: 'middle' | 'top'
  readonly canSave?: boolean
  readonly onSave: () => void
  readonly onCancel: () => void
  readonly children: ReactNode
}

/** Dialog for editing a value, with buttons to save and to cancel. */
export function EditorDialog({ title, place, canSave = true, onSave, onCancel, children }: EditorDialogProps) {
  return (
    <PlainDialog
      title={title}
      place={place}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={onCancel} />
          <DialogTextButton label={dialogAndSheetTexts.actionSave} isDisabled={!canSave} onPressed={onSave} />
        </>
      }
    >
      {children}
    </PlainDialog>
  )
}
