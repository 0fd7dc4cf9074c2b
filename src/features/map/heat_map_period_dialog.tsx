import { Dialog } from '@base-ui/react/dialog'
import { useMemo, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import text from '../../theme/text.module.css'
import { selectionLabel } from '../../utils/period_labels'
import { BoundedDateRange, type CalendarType, calendarTypeOf, phoneToday } from '../../utils/periods'
import { DialogTextButton } from '../../widgets/frames/dialog_frames'
import { CustomCalendarDatePicker } from '../../widgets/pickers/custom_calendar_date_picker'
import frame from '../../widgets/pickers/picker_dialog.module.css'
import { TrackerSelectorWidget } from '../../widgets/pickers/tracker_selector_widget'
import styles from './heat_map_period_dialog.module.css'
import { mapTexts as texts } from './map_texts'

export interface HeatMapPeriod {
  readonly type: CalendarType
  readonly range: BoundedDateRange
}

/** Nobody has had a camera for longer. */
const yearsBack = 10

/** Asks which days the heat map counts. */
export default function HeatMapPeriodDialog({ argument, close }: DialogProps<HeatMapPeriod, HeatMapPeriod>) {
  const [type, setType] = useState(argument.type)
  const [day, setDay] = useState(argument.range.start)
  const bounds = useMemo(() => {
    const last = phoneToday()
    return { first: last.subtract({ years: yearsBack }), last }
  }, [])
  const range = useMemo(() => BoundedDateRange.forPeriod(type, day, bounds), [type, day, bounds])
  return (
    <div className={frame.frame}>
      <div className={frame.scroller}>
        <div className={frame.header}>
          <Dialog.Title className={text.labelLarge}>{texts.heatMapPeriod}</Dialog.Title>
          <p className={text.headlineSmall} aria-live="polite">
            {selectionLabel(type, range)}
          </p>
        </div>
        <div className={styles.types}>
          <TrackerSelectorWidget
            selected={type}
            label={texts.heatMapPeriod}
            onChanged={chosen => setType(calendarTypeOf(chosen))}
          />
        </div>
        <CustomCalendarDatePicker calendarType={type} selectedDate={day} bounds={bounds} onDateChanged={setDay} />
      </div>
      <div className={frame.actions}>
        <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
        <DialogTextButton label={texts.showPeriod} onPressed={() => close({ type, range })} />
      </div>
    </div>
  )
}
