import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { mapTexts as texts } from './map_texts'

/** Says how to get the phone to tell where it is. No app may open those settings from a browser. */
export function LocationDialog({ argument: status, close }: DialogProps<'permissionDenied' | 'locationDisable'>) {
  return (
    <PlainDialog
      title={texts.mapPagePermissionAlertTitle}
      actions={<DialogTextButton label={commonTexts.actionClose} onPressed={close} />}
    >
      {texts.mapPagePermissionAlertMessage[status]}
    </PlainDialog>
  )
}
