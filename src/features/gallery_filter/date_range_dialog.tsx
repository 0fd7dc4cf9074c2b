/*
 * Keeps a start and an optional end as state and derives the range shown in the heading and the
 * calendar from them. Taps in the calendar go through `pick`, which either completes the range or
 * begins a new one. Nothing reaches the caller before a button closes the dialog: with the range,
 * with `clear`, or with no value on cancelling.
 */
import { Dialog } from '@base-ui/react/dialog'
import { useMemo, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import text from '../../theme/text.module.css'
import { BoundedDateRange, type SelectableDateRange } from '../../utils/calendar_periods'
import { formatDate } from '../../utils/date_formats'
import { DialogTextButton } from '../../widgets/frames/dialog_frames'
import { CustomCalendarDatePicker } from '../../widgets/pickers/custom_calendar_date_picker'
import frame from '../../widgets/pickers/picker_dialog.module.css'
import { galleryFilterTexts as texts } from './gallery_filter_texts'

interface DateRangeOptions {
  readonly bounds: SelectableDateRange
  readonly range: BoundedDateRange | undefined
}

/** Lets the user pick a range of days or a single day. Resolves to `clear` if the user removes the date filter. */
export function DateRangeDialog({ argument, close }: DialogProps<DateRangeOptions, BoundedDateRange | 'clear'>) {
  const { bounds } = argument
  const [start, setStart] = useState(argument.range?.start)
  const [end, setEnd] = useState(argument.range?.end)
  // A start without an end counts as a range of one day, so a single tap is enough to apply.
  const range = useMemo(() => start && new BoundedDateRange(start, end ?? start), [start, end])
  const pick = (day: Temporal.PlainDate) => {
    // With the 10th as start, tapping the 14th completes the range, and tapping the 10th again
    // completes a single day. Tapping the 8th starts over from there, as does any tap once an end
    // is set.
    const isLast = start && !end && Temporal.PlainDate.compare(day, start) >= 0
    if (isLast) setEnd(day)
    else {
      setStart(day)
      // An old end must not survive a new start, or it could lie before it.
      setEnd(undefined)
    }
  }
  // Avoids showing the same date twice, as in "10 – 10".
  const isOneDay = range?.start.equals(range.end)
  return (
    <div className={frame.frame}>
      <div className={frame.scroller}>
        <div className={frame.header}>
          <Dialog.Title className={text.labelLarge}>
            {end ? texts.filterDate : start ? texts.chooseLastDate : texts.chooseDates}
          </Dialog.Title>
          <p className={text.headlineSmall} aria-live="polite">
            {range ? [range.start, ...(isOneDay ? [] : [range.end])].map(formatDate).join(' – ') : texts.all}
          </p>
        </div>
        <CustomCalendarDatePicker
          calendarType="day"
          selectedDate={end ?? start}
          markedRange={range}
          isYearPicked={false}
          bounds={bounds}
          onDateChanged={pick}
        />
      </div>
      <div className={frame.actions}>
        <DialogTextButton label={texts.actionClear} isDisabled={!argument.range} onPressed={() => close('clear')} />
        <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
        <DialogTextButton label={texts.actionApply} isDisabled={!range} onPressed={() => close(range)} />
      </div>
    </div>
  )
}
