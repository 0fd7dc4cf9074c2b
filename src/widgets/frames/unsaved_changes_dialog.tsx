import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { dialogAndSheetTexts as texts } from './dialog_and_sheet_texts'
import { DialogTextButton, PlainDialog } from './dialog_frames'

/** Asks what to do with unsaved changes when the user leaves a page. Resolves to undefined if they stay. */
export function UnsavedChangesDialog({ close }: DialogProps<void, 'save' | 'leave'>) {
  return (
    <PlainDialog
      title={texts.unsavedTitle}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
          <DialogTextButton label={texts.actionLeaveWoSaving} onPressed={() => close('leave')} />
          <DialogTextButton label={texts.actionSave} onPressed={() => close('save')} />
        </>
      }
    >
      {texts.unsavedMessage}
    </PlainDialog>
  )
}
