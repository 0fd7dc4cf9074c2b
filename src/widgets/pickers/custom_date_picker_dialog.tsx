import { Dialog } from '@base-ui/react/dialog'
import { useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps, Feedback } from '../../kernel/feedback'
import text from '../../theme/text.module.css'
import type { SelectableDateRange } from '../../utils/calendar_periods'
import { selectionLabel } from '../../utils/chart_period_labels'
import type { CalendarType } from '../../utils/tracker_and_calendar_periods'
import { DialogTextButton } from '../frames/dialog_frames'
import { Button } from '../touch/button'
import { getSelectedDateRange } from './calendar_rules'
import { CustomCalendarDatePicker } from './custom_calendar_date_picker'
import styles from './picker_dialog.module.css'
import { pickerTexts } from './picker_texts'

interface DatePickerOptions {
  /**
   * The first and last day that can be selected. If the user selects whole months, the months of these two days can
   * also be selected.
   */
  readonly bounds: SelectableDateRange
  readonly initialDate?: Temporal.PlainDate | undefined
  readonly calendarType?: CalendarType
  /**
   * Today's date in the time zone of the selectable dates, for example a feeder's. Only needed if that isn't the
   * phone's time zone.
   */
  readonly currentDate?: Temporal.PlainDate
  readonly headerHelpText?: string
  /** Called for each selection, even if the user cancels afterwards. */
  readonly onDateChange?: (date: Temporal.PlainDate) => void
}

/** Resolves to the selected day, to the first day of the selected period, or to undefined if the user cancels. */
export function showCustomDatePicker(
  feedback: Feedback,
  options: DatePickerOptions,
): Promise<Temporal.PlainDate | undefined> {
  return feedback.dialog(CustomDatePickerDialog, options)
}

/** Dialog to select a day or a period in a calendar. The selection is also shown as text. */
function CustomDatePickerDialog({ argument, close }: DialogProps<DatePickerOptions, Temporal.PlainDate>) {
  const { calendarType = 'day', initialDate, headerHelpText, onDateChange, ...calendar } = argument
  const [selected, setSelected] = useState(initialDate)
  const pick = (date: Temporal.PlainDate) => {
    onDateChange?.(date)
    setSelected(date)
  }
  return (
    <div className={styles.frame}>
      <div className={styles.scroller}>
        <div className={styles.header}>
          <Dialog.Title className={text.labelLarge}>{headerHelpText ?? pickerTexts.title[calendarType]}</Dialog.Title>
          <p className={text.headlineSmall} aria-live="polite">
            {selected
              ? selectionLabel(calendarType, getSelectedDateRange(calendarType, calendar.bounds, selected))
              : pickerTexts.hint[calendarType]}
          </p>
        </div>
        <CustomCalendarDatePicker
          {...calendar}
          calendarType={calendarType}
          selectedDate={selected}
          onDateChanged={pick}
        />
      </div>
      <div className={styles.actions}>
        <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
        <Button disabled={!selected} onClick={() => close(selected)}>
          {commonTexts.actionOk}
        </Button>
      </div>
    </div>
  )
}
