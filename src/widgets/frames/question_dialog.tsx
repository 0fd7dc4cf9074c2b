import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { DialogTextButton, PlainDialog } from './dialog_frames'

interface Notice {
  readonly title: string
  readonly message: string
}

interface Question extends Notice {
  /** What the user agrees to, with the verb of the title. */
  readonly action: string
  readonly decline?: string
  /** `danger` for what can't be taken back. */
  readonly tone?: 'usual' | 'danger' | undefined
}

/** Asks before something that a stray tap shouldn't do: `if (!(await feedback.dialog(QuestionDialog, question))) return` */
export function QuestionDialog({ argument, close }: DialogProps<Question, boolean>) {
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

/** Something to know before going on. */
export function NoticeDialog({ argument: { title, message }, close }: DialogProps<Notice>) {
  return (
    <PlainDialog title={title} actions={<DialogTextButton label={commonTexts.actionOk} onPressed={() => close()} />}>
      {message}
    </PlainDialog>
  )
}
