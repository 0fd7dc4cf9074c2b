import { Dialog } from '@base-ui/react/dialog'
import { useEffect, useMemo, useState } from 'react'
import { CamerasUseCase } from '../../domain/devices/cameras_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { commonTexts } from '../../kernel/common_texts'
import type { DialogProps } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { earliestPossibleDeviceSetupDate, getDeviceSetupDate } from '../../models/camera/device_setup_date'
import text from '../../theme/text.module.css'
import { type BoundedDateRange, getCurrentPhoneDate, getEarlierOfTwoDates } from '../../utils/calendar_periods'
import { formatCalendarPeriodCompactly } from '../../utils/chart_period_labels'
import type { CalendarType } from '../../utils/tracker_and_calendar_periods'
import { convertChartPeriodForCalendar } from '../../utils/tracker_and_calendar_periods'
import { DialogTextButton } from '../../widgets/frames/dialog_frames'
import { getSelectedDateRange } from '../../widgets/pickers/calendar_rules'
import { CustomCalendarDatePicker } from '../../widgets/pickers/custom_calendar_date_picker'
import frame from '../../widgets/pickers/picker_dialog.module.css'
import { TrackerSelectorWidget } from '../../widgets/pickers/tracker_selector_widget'
import { isDeviceInHeatMap } from './heat_map_data'
import styles from './heat_map_period_dialog.module.css'
import { mapTexts as texts } from './map_texts'

export interface HeatMapPeriod {
  readonly type: CalendarType
  readonly range: BoundedDateRange
}

/** Lets the user choose the dates of the heat map. */
export default function HeatMapPeriodDialog({ argument, close }: DialogProps<HeatMapPeriod, HeatMapPeriod>) {
  const [type, setType] = useState(argument.type)
  const [day, setDay] = useState(argument.range.start)
  const first = useOldestDay()
  const bounds = useMemo(() => ({ first, last: getCurrentPhoneDate() }), [first])
  const range = useMemo(() => getSelectedDateRange(type, bounds, day), [type, day, bounds])
  const isSame = type === argument.type && range.key === argument.range.key
  return (
    <div className={frame.frame}>
      <div className={frame.scroller}>
        <div className={frame.header}>
          <Dialog.Title className={text.labelLarge}>{texts.heatMapPeriod}</Dialog.Title>
          <p className={text.headlineSmall} aria-live="polite">
            {formatCalendarPeriodCompactly(type, range)}
          </p>
        </div>
        <div className={styles.types}>
          <TrackerSelectorWidget
            selected={type}
            label={texts.heatMapPeriod}
            onChanged={chosen => setType(convertChartPeriodForCalendar(chosen))}
          />
        </div>
        <CustomCalendarDatePicker calendarType={type} selectedDate={day} bounds={bounds} onDateChanged={setDay} />
      </div>
      <div className={frame.actions}>
        <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
        <DialogTextButton label={texts.showPeriod} isDisabled={isSame} onPressed={() => close({ type, range })} />
      </div>
    </div>
  )
}

/**
 * Returns the first day that the user can choose: when their oldest camera was added, since there are no earlier
 * photos. Until the dates of all cameras are loaded, returns a fixed, earlier day.
 */
function useOldestDay(): Temporal.PlainDate {
  const devices = useDependency(LocalCamerasUseCase)
  const cameras = useDependency(CamerasUseCase)
  useEffect(() => {
    let isOpen = true
    // Loads the dates on which the cameras were added. Each date needs its own request, unless it's cached. The
    // requests are sent one after the other, so that they don't delay other requests.
    const loadDates = async () => {
      for (const camera of devices.cameras.records.value?.filter(isDeviceInHeatMap) ?? []) {
        if (isOpen) await cameras.loadOnboardingDate(camera)
      }
    }
    void loadDates()
    return () => {
      isOpen = false
    }
  }, [devices, cameras])
  const oldestDay = useObservableValue(devices.cameras.records, all =>
    all
      ?.filter(isDeviceInHeatMap)
      .reduce<Temporal.PlainDate | undefined>((oldest, camera) => {
        const day = getDeviceSetupDate(camera) ?? earliestPossibleDeviceSetupDate
        return oldest ? getEarlierOfTwoDates(oldest, day) : day
      }, undefined)
      ?.toString(),
  )
  return useMemo(() => (oldestDay ? Temporal.PlainDate.from(oldestDay) : earliestPossibleDeviceSetupDate), [oldestDay])
}
