import { type ReactNode, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import text from '../../theme/text.module.css'
import { DialogTextButton, PlainDialog } from '../frames/dialog_frames'
import { Button } from '../touch/button'
import { pickerTexts } from './picker_texts'
import styles from './time_dialogs.module.css'
import { MinutesAndSecondsPicker, TimeOfDayPickerWidget } from './time_pickers'

export interface TimeOfDayArgument {
  readonly title: string
  readonly initialTime?: Temporal.PlainTime | undefined
  /** Says "Next" when left out. */
  readonly confirmLabel?: string
  readonly use12HourFormat?: boolean
  /** What is wrong with a time, in words that tell which to choose. */
  readonly faultOf?: (time: Temporal.PlainTime) => string | undefined
}

/** Asks for a time of day, or for the usual one. */
export function TimeOfDayDialogPicker({
  argument,
  close,
}: DialogProps<TimeOfDayArgument, Temporal.PlainTime | 'default'>) {
  const { title, initialTime = new Temporal.PlainTime(), confirmLabel = pickerTexts.actionNext, faultOf } = argument
  const [time, setTime] = useState(initialTime)
  const fault = faultOf?.(time)
  return (
    <PlainDialog
      title={title}
      actions={
        <>
          <DialogTextButton label={pickerTexts.actionSetToDefault} onPressed={() => close('default')} />
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
          <DialogTextButton label={confirmLabel} isDisabled={fault !== undefined} onPressed={() => close(time)} />
        </>
      }
    >
      <TimeOfDayPickerWidget time={time} onChange={setTime} use12HourFormat={argument.use12HourFormat} />
      {faultOf && (
        <p className={`${styles.fault} ${text.bodyMedium}`} aria-live="polite">
          {fault}
        </p>
      )}
    </PlainDialog>
  )
}

interface DurationArgument {
  readonly title: string
  readonly description?: string
  readonly minValue: number
  readonly maxValue: number
  /** What the camera has now. */
  readonly value?: number | undefined
  readonly defaultValue?: number | undefined
  /** "1 min 30 s" */
  readonly valueText: (seconds: number) => string
  /** What stands under the wheels and wants to know what they show. */
  readonly panel?: (seconds: number) => ReactNode
}

/** Asks for a length of time in seconds. Gives it also when it is the old one: only the opener knows what else was asked. */
export function InternalTimePickerDialog({ argument, close }: DialogProps<DurationArgument, number>) {
  const { title, description, minValue, maxValue, value, defaultValue, valueText, panel } = argument
  const [chosen, choose] = useState(Math.max(value ?? defaultValue ?? minValue, minValue))
  return (
    <PlainDialog
      title={title}
      actions={
        <>
          {defaultValue !== undefined && (
            <Button disabled={chosen === defaultValue} onClick={() => choose(Math.max(defaultValue, minValue))}>
              {pickerTexts.actionSetToDefault}
            </Button>
          )}
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
          <DialogTextButton label={pickerTexts.actionSave} onPressed={() => close(chosen)} />
        </>
      }
    >
      {description}
      <p className={text.titleMedium}>{valueText(chosen)}</p>
      <MinutesAndSecondsPicker seconds={chosen} minSeconds={minValue} maxSeconds={maxValue} onChange={choose} />
      {panel?.(chosen)}
    </PlainDialog>
  )
}
