import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { DialogTextButton, PlainDialog } from './dialog_frames'
import { frameTexts as texts } from './frame_texts'

/** Asks what to do with unsaved changes when the user leaves a page. Resolves to undefined if they stay. */
export function UnsavedDialog({ close }: DialogProps<void, 'save' | 'leave'>) {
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
