import { useState } from 'react'
import { commonTexts } from '../../../kernel/common_texts'
import type { DialogProps } from '../../../kernel/feedback'
import { CheckBox } from '../../../widgets/fields/check_box'
import { DialogTextButton, PlainDialog } from '../../../widgets/frames/dialog_frames'
import { feedersTexts } from '../feeders_texts'
import type { LevelEvent } from './level_alerts'

const texts = feedersTexts.alerts

interface Warning {
  readonly name: string
  readonly event: LevelEvent
  readonly onToggle: (isEnough: boolean) => void
}

/** Gives whether the user has heard enough of this, and nothing when they have closed it otherwise. */
export function FeederLevelWarningDialog({ argument, close }: DialogProps<Warning, boolean>) {
  const { name, event, onToggle } = argument
  const [isEnough, setIsEnough] = useState(false)
  const { title, message } = texts[event]
  const toggle = (isOn: boolean) => {
    setIsEnough(isOn)
    onToggle(isOn)
  }
  return (
    <PlainDialog
      title={title}
      actions={<DialogTextButton label={commonTexts.actionOk} onPressed={() => close(isEnough)} />}
      check={<CheckBox label={texts.doNotShowAgain} isOn={isEnough} onChange={toggle} />}
    >
      {message(name)}
    </PlainDialog>
  )
}
