import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { DialogTextButton, PlainDialog } from './dialog_frames'

interface Notice {
  readonly title: string
  readonly message: string
}

interface Question extends Notice {
  /** Label of the confirm button. Repeats the verb of the title. */
  readonly action: string
  readonly decline?: string
  /** `danger` is for actions that can't be undone. */
  readonly tone?: 'usual' | 'danger' | undefined
}

/** Asks for confirmation: `if (!(await feedback.dialog(ConfirmationDialog, question))) return` */
export function ConfirmationDialog({ argument, close }: DialogProps<Question, boolean>) {
  const { title, message, action, decline = commonTexts.actionCancel, tone } = argument
  return (
    <PlainDialog
      title={title}
      actions={
        <>
          <DialogTextButton label={decline} onPressed={() => close(false)} />
          <DialogTextButton label={action} tone={tone} onPressed={() => close(true)} />
        </>
      }
    >
      {message}
    </PlainDialog>
  )
}

/** Shows information. Resolves to true if the user confirms it with "OK". */
export function NoticeDialog({ argument: { title, message }, close }: DialogProps<Notice, boolean>) {
  return (
    <PlainDialog
      title={title}
      actions={<DialogTextButton label={commonTexts.actionOk} onPressed={() => close(true)} />}
    >
      {message}
    </PlainDialog>
  )
}
