import { commonTexts } from '../../../kernel/common_texts'
import type { DialogProps } from '../../../kernel/feedback'
import { DialogTextButton, PlainDialog } from '../../../widgets/frames/dialog_frames'
import { planLimitTexts as texts } from './plan_limit_texts'

interface Argument {
  readonly device: string
  /** Name of the next larger plan, if known. */
  readonly next: string | undefined
}

/** Says that a plan's photos are used up, and offers a larger plan. */
export function LimitDialog({ argument: { device, next }, close }: DialogProps<Argument, 'next' | 'all'>) {
  return (
    <PlainDialog
      title={texts.photoLimitTitle}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
          <DialogTextButton label={texts.actionUpgrade} onPressed={() => close('all')} />
          {next && <DialogTextButton label={texts.photoLimitUpgradeTo(next)} onPressed={() => close('next')} />}
        </>
      }
    >
      {texts.photoLimitMessageShort(device)}
    </PlainDialog>
  )
}
