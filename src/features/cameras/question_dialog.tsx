import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'

interface Question {
  readonly title: string
  readonly message: string
  /** What the user agrees to, in the words of the title. */
  readonly action: string
}

/** Asks before a card does something that a stray tap shouldn't. */
export function QuestionDialog({ argument, close }: DialogProps<Question, true>) {
  return (
    <PlainDialog
      title={argument.title}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
          <DialogTextButton label={argument.action} onPressed={() => close(true)} />
        </>
      }
    >
      {argument.message}
    </PlainDialog>
  )
}
