/*
 * Two dialogs in the same frame that differ in their answer: one closes with true or false, the
 * other without a result. They change nothing themselves, so acting on the answer is up to the
 * caller.
 */
import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { mediaActionsTexts as texts } from './media_actions_texts'

/** Asks before an item is deleted; `hasTrash` when it can be had back. */
export function DeleteDialog({ argument, close }: DialogProps<{ readonly hasTrash: boolean }, boolean>) {
  // `hasTrash` only selects the explanation. The buttons and their results are the same in both
  // cases.
  return (
    <PlainDialog
      title={texts.deleteTitle}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close(false)} />
          <DialogTextButton label={texts.delete} tone="danger" onPressed={() => close(true)} />
        </>
      }
    >
      {argument.hasTrash ? texts.deleteToTrash : texts.deleteForGood}
    </PlainDialog>
  )
}

interface Notice {
  readonly title: string
  readonly text: string
}

/** Something to know before going on. */
export function NoticeDialog({ argument, close }: DialogProps<Notice>) {
  // The caller supplies the title and the text, while the button's label is fixed.
  return (
    <PlainDialog
      title={argument.title}
      actions={<DialogTextButton label={texts.limits.ok} onPressed={() => close()} />}
    >
      {argument.text}
    </PlainDialog>
  )
}
