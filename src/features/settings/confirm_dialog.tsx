import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { settingsTexts as texts } from './settings_texts'

interface Question {
  readonly title: string
  readonly message: string
  /** The answer that goes on. */
  readonly action: string
  readonly tone?: 'usual' | 'danger' | undefined
}

/** Asks before something that can't be taken back, or that costs. */
export function ConfirmDialog({ argument: { title, message, action, tone }, close }: DialogProps<Question, boolean>) {
  return (
    <PlainDialog
      title={title}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close(false)} />
          <DialogTextButton label={action} tone={tone} onPressed={() => close(true)} />
        </>
      }
    >
      {message}
    </PlainDialog>
  )
}

/** Says why something can't be done now. */
export function NoticeDialog({ argument, close }: DialogProps<Pick<Question, 'title' | 'message'>>) {
  return (
    <PlainDialog title={argument.title} actions={<DialogTextButton label={texts.actionOk} onPressed={() => close()} />}>
      {argument.message}
    </PlainDialog>
  )
}
