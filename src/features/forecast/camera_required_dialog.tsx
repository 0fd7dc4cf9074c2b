import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { forecastTexts as texts } from './forecast_texts'

/** Shown to users without a camera that can have a forecast. */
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
