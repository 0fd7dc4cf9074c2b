import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { useTimeDependentValue } from '../../kernel/use_time_dependent_value'
import { formatCalendarPeriodWithYear } from '../../utils/chart_period_labels'
import type { TrackerType } from '../../utils/tracker_and_calendar_periods'
import { convertChartPeriodForCalendar } from '../../utils/tracker_and_calendar_periods'
import { CalendarDateSelectorWidget } from '../pickers/calendar_date_selector_widget'
import { showCustomDatePicker } from '../pickers/custom_date_picker_dialog'
import { TrackerSelectorWidget } from '../pickers/tracker_selector_widget'
import type { CalendarBloc } from './calendar_bloc'
import styles from './chart_period_selector.module.css'

interface ChartPeriodSelectorProps {
  readonly bloc: Pick<CalendarBloc<unknown>, 'pages' | 'pager' | 'today' | 'changeType' | 'selectDate'>
  readonly onTypeChanged?: (type: TrackerType) => void
  /** Gets undefined if the user closes the calendar without a choice. */
  readonly onDatePicked?: (day: Temporal.PlainDate | undefined) => void
  readonly onBack?: () => void
  readonly onForward?: () => void
}

/** Selects the length of the period that the charts below show, and the period itself. */
export function ChartPeriodSelector(props: ChartPeriodSelectorProps) {
  const { bloc, onTypeChanged, onDatePicked, onBack, onForward } = props
  const feedback = useDependency(Feedback)
  const pages = useObservableValue(bloc.pages)
  const today = useTimeDependentValue(bloc.today)
  const { type } = pages
  const changeType = (chosen: TrackerType) => {
    bloc.changeType(chosen)
    onTypeChanged?.(chosen)
  }
  const pickDate = async () => {
    const day = await showCustomDatePicker(feedback, {
      bounds: pages.bounds,
      initialDate: pages.range(bloc.pager.page).start,
      calendarType: convertChartPeriodForCalendar(type),
      currentDate: today,
    })
    if (day) bloc.selectDate(day)
    onDatePicked?.(day)
  }
  return (
    <div className={styles.header}>
      <TrackerSelectorWidget selected={type} onChanged={changeType} />
      <CalendarDateSelectorWidget
        controller={bloc.pager}
        labelForPage={page => formatCalendarPeriodWithYear(type, pages.range(page), today)}
        maxPage={pages.lastPage}
        // Each page of three months starts only one month after the previous one, so an arrow moves by three pages.
        pageStep={type === 'quarter' ? 3 : 1}
        onDateTap={() => void pickDate()}
        {...(onBack && { onBack })}
        {...(onForward && { onForward })}
      />
    </div>
  )
}
