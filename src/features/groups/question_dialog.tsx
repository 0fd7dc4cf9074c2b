import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'

interface Question {
  readonly title: string
  readonly message: string
  /** What the user is asked to confirm: a verb. */
  readonly action: string
}

/** Asks before something goes. */
export function QuestionDialog({ argument, close }: DialogProps<Question, boolean>) {
  return (
    <PlainDialog
      title={argument.title}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close(false)} />
          <DialogTextButton label={argument.action} tone="danger" onPressed={() => close(true)} />
        </>
      }
    >
      {argument.message}
    </PlainDialog>
  )
}
