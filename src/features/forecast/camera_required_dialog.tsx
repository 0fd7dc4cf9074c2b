import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { forecastTexts as texts } from './forecast_texts'

/** Tells users that they need a camera to see the forecast. Shown if none of their devices can have one. */
export default function CameraRequiredDialog({ close }: DialogProps<void, 'read'>) {
  return (
    <PlainDialog
      title={texts.noCamera}
      actions={<DialogTextButton label={commonTexts.actionOk} onPressed={() => close('read')} />}
    >
      {texts.noCameraHint}
    </PlainDialog>
  )
}
