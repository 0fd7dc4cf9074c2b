import { type ReactNode, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import text from '../../theme/text.module.css'
import { DialogTextButton, PlainDialog } from '../frames/dialog_frames'
import { Button } from '../touch/button'
import { pickerTexts } from './picker_texts'
import styles from './time_dialogs.module.css'
import { MinutesAndSecondsPicker, TimeOfDayPickerWidget } from './time_pickers'

export interface TimeOfDayDialogOptions {
  readonly title: string
  readonly initialTime?: Temporal.PlainTime | undefined
  /** Defaults to "Next". */
  readonly confirmLabel?: string
  readonly use12HourFormat?: boolean
  /** Returns an error message if the time isn't valid. The message should say which times are valid. */
  readonly validate?: (time: Temporal.PlainTime) => string | undefined
}

/** Dialog to select a time of day, or to reset it to the default. */
export function TimeOfDayDialogPicker({
  argument,
  close,
}: DialogProps<TimeOfDayDialogOptions, Temporal.PlainTime | 'default'>) {
  const { title, initialTime = new Temporal.PlainTime(), confirmLabel = pickerTexts.actionNext, validate } = argument
  const [time, setTime] = useState(initialTime)
  const fault = validate?.(time)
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
      {validate && (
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
  /** The duration that is set on the camera now. */
  readonly value?: number | undefined
  readonly defaultValue?: number | undefined
  /** Formats a duration: "1 min 30 s". */
  readonly valueText: (seconds: number) => string
  /** Content below the wheels that depends on the selected duration. */
  readonly panel?: (seconds: number) => ReactNode
}

/**
 * Dialog to select a duration in seconds. The user can also save an unchanged duration, because `panel` may contain
 * other settings.
 */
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
