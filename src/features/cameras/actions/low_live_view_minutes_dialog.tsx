import { commonTexts } from '../../../kernel/common_texts'
import type { DialogProps } from '../../../kernel/feedback'
import { DialogTextButton, PlainDialog } from '../../../widgets/frames/dialog_frames'
import { liveViewFlowTexts as texts } from './live_view_flow_texts'

interface Warning {
  readonly title: string
  readonly message: string
  /** Whether a live view can still be started with the remaining minutes. */
  readonly canStart: boolean
}

/** Warns that few live view minutes are left. Has no result if the user closes the dialog without a choice. */
export function LowLiveViewMinutesDialog({ argument, close }: DialogProps<Warning, 'start' | 'buy'>) {
  const { title, message, canStart } = argument
  return (
    <PlainDialog
      title={title}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
          <DialogTextButton label={texts.buyMinutes} onPressed={() => close('buy')} />
          {canStart && <DialogTextButton label={texts.startLiveView} onPressed={() => close('start')} />}
        </>
      }
    >
      {message}
    </PlainDialog>
  )
}
