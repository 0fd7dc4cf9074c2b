import { commonTexts } from '../../../kernel/common_texts'
import type { DialogProps } from '../../../kernel/feedback'
import { DialogTextButton, PlainDialog } from '../../../widgets/frames/dialog_frames'
import { liveViewFlowTexts as texts } from './live_view_flow_texts'

interface Warning {
  readonly title: string
  readonly message: string
  /** Whoever hears of it before a live view can still begin it with what is left. */
  readonly canStart: boolean
}

/** Few live minutes are left. Gives nothing when the user leaves it at that. */
export function LowMinutesDialog({ argument, close }: DialogProps<Warning, 'start' | 'buy'>) {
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
