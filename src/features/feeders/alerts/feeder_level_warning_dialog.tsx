import { useState } from 'react'
import { commonTexts } from '../../../kernel/common_texts'
import type { DialogProps } from '../../../kernel/feedback'
import { CheckBox } from '../../../widgets/fields/check_box'
import { DialogTextButton, PlainDialog } from '../../../widgets/frames/dialog_frames'
import { feedersTexts } from '../feeders_texts'
import type { LowHopperAlertType } from './level_alerts'

const texts = feedersTexts.alerts

interface Warning {
  readonly name: string
  readonly event: LowHopperAlertType
  readonly onToggle: (isChecked: boolean) => void
}

/**
 * Warns that a feeder's hopper is low or empty. The result is whether the user never wants to be warned about this
 * again, not even after a refill. Undefined if they close the dialog without "OK".
 */
export function FeederLevelWarningDialog({ argument, close }: DialogProps<Warning, boolean>) {
  const { name, event, onToggle } = argument
  const [isChecked, setIsChecked] = useState(false)
  const { title, message, neverAgain } = texts[event]
  const toggle = (isOn: boolean) => {
    setIsChecked(isOn)
    onToggle(isOn)
  }
  return (
    <PlainDialog
      title={title}
      actions={<DialogTextButton label={commonTexts.actionOk} onPressed={() => close(isChecked)} />}
      check={<CheckBox label={neverAgain} isOn={isChecked} onChange={toggle} />}
    >
      {message(name)}
    </PlainDialog>
  )
}
