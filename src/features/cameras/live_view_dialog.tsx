import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'

export interface LiveViewQuestion {
  readonly title: string
  readonly message: string
  /** What can't be taken back. */
  readonly warning?: string
  /** Without an answer there is only one to read. */
  readonly no?: string
  readonly yes?: string
  readonly isDeleting?: boolean
}

/** Says why there is no live view, or asks what has to be settled first. */
export function LiveViewDialog({ argument, close }: DialogProps<LiveViewQuestion, boolean>) {
  const { title, message, warning, no = commonTexts.actionOk, yes, isDeleting } = argument
  return (
    <PlainDialog
      title={title}
      actions={
        <>
          <DialogTextButton label={no} onPressed={() => close(false)} />
          {yes && <DialogTextButton label={yes} tone={isDeleting ? 'danger' : 'usual'} onPressed={() => close(true)} />}
        </>
      }
    >
      <p>{message}</p>
      {warning && <p>{warning}</p>}
    </PlainDialog>
  )
}
