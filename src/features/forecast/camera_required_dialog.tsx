import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { forecastTexts as texts } from './forecast_texts'

/** Tells users that the forecast requires a camera of their own with a plan. */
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
