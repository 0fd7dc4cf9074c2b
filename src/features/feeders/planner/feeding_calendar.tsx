import { CalendarDays, ChevronDown, ChevronLeft, ChevronRight, ChevronUp } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { useServerDataUpdates } from '../../../cloud/use_server_data'
import { CamerasUseCase } from '../../../domain/devices/cameras_use_case'
import { FeedingCalendarUseCase } from '../../../domain/feeders/feeding_calendar_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { earliestPossibleDeviceSetupDate, getDeviceSetupDate } from '../../../models/camera/device_setup_date'
import text from '../../../theme/text.module.css'
import { countMonthsBetween, getDatesInSameWeek, getFirstDayOfMonth } from '../../../utils/calendar_periods'
import { getMonthName } from '../../../utils/date_formats'
import { feederStatusAndCalendarTexts as texts } from '../../../widgets/feeders/feeder_status_and_calendar_texts'
import { FeederCalendarDayWidget } from '../../../widgets/feeders/feeding_dots_of_day'
import {
  type FeedingCalendarDotsGetter,
  useFeedingCalendarDots,
  useTodayInFeederTimeZone,
} from '../../../widgets/feeders/use_feeding_calendar_dots'
import { Icon } from '../../../widgets/icons/icon'
import { getNearestPageIndex, PagerController } from '../../../widgets/pager/pager_controller'
import { SwipeablePager } from '../../../widgets/pager/swipeable_pager'
import { WeekdayInitialsRow } from '../../../widgets/pickers/weekday_initials_row'
import { MonthAndYearDialog } from '../../../widgets/pickers/wheel_date_pickers'
import { IconButton } from '../../../widgets/touch/button'
import styles from './feeding_calendar.module.css'

interface FeedingCalendarProps {
  readonly feeder: AppCameraModel
  readonly onTurn?: (how: 'picked' | 'previous' | 'next') => void
}

/** Calendar of a feeder's past and planned feedings: the current week, which can be expanded to a month. */
export function FeedingCalendar({ feeder, onTurn }: FeedingCalendarProps) {
  const today = useTodayInFeederTimeZone(feeder)
  const dotsOf = useFeedingCalendarDots(feeder, today)
  // Whether the whole month is shown. Undefined at first, because `false` moves the focus to the button that opens
  // the month.
  const [isMonth, setIsMonth] = useState<boolean>()
  return (
    <section className={styles.calendar}>
      {isMonth ? (
        <Months feeder={feeder} today={today} dotsOf={dotsOf} onClose={() => setIsMonth(false)} onTurn={onTurn} />
      ) : (
        <>
          <button
            type="button"
            className={`${styles.title} ${text.titleMedium}`}
            aria-description={texts.showMonth}
            // biome-ignore lint/a11y/noAutofocus: it takes the place of the button that was just pressed
            autoFocus={isMonth === false}
            onClick={() => setIsMonth(true)}
          >
            {texts.thisWeek}
            <Icon of={ChevronDown} size={20} />
          </button>
          <WeekdayInitialsRow />
          <ul className={styles.days}>
            {getDatesInSameWeek(today).map(day => (
              <FeederCalendarDayWidget key={`${day}`} day={day} isToday={day.equals(today)} dots={dotsOf(day)} />
            ))}
          </ul>
        </>
      )}
    </section>
  )
}

const yearsAhead = 10

interface MonthsProps {
  readonly feeder: AppCameraModel
  readonly today: Temporal.PlainDate
  readonly dotsOf: FeedingCalendarDotsGetter
  readonly onClose: () => void
  readonly onTurn: FeedingCalendarProps['onTurn']
}

function Months({ feeder, today, dotsOf, onClose, onTurn }: MonthsProps) {
  const days = useDependency(FeedingCalendarUseCase)
  const feedback = useDependency(Feedback)
  const first = useFirstMonth(feeder, today)
  // Page 0 is the calendar's first month. This month is only known once the feeder's setup date has been loaded. Then
  // all page numbers change, so a new controller keeps the same month in view.
  const shownMonth = useRef(today)
  const controller = useMemo(
    () => new PagerController(Math.max(0, countMonthsBetween(first, shownMonth.current))),
    [first],
  )
  const page = useObservableValue(controller.position, getNearestPageIndex)
  const count = countMonthsBetween(first, today) + yearsAhead * 12 + 1
  const month = first.add({ months: page })
  shownMonth.current = month
  useServerDataUpdates(useObservableValue(days.requests).of({ feederId: feeder.cloudId, month }))
  const pickMonth = async () => {
    const last = first.add({ months: count - 1 })
    const options = { date: month, minDate: first, maxDate: last }
    const picked = await feedback.dialog(MonthAndYearDialog, options, { closesOnOutsideTap: false })
    onTurn?.('picked')
    if (picked) controller.turnTo(countMonthsBetween(first, picked))
  }
  const turn = (by: number) => {
    onTurn?.(by < 0 ? 'previous' : 'next')
    controller.turnTo(page + by)
  }
  return (
    <>
      <div className={styles.head}>
        <button type="button" className={`${styles.title} ${text.titleMedium}`} onClick={() => void pickMonth()}>
          <Icon of={CalendarDays} size={20} />
          <span aria-live="polite">{`${getMonthName(month)} ${month.year}`}</span>
        </button>
        <span className={styles.turns}>
          <IconButton icon={ChevronLeft} aria-label={texts.previous} disabled={page === 0} onClick={() => turn(-1)} />
          <IconButton
            icon={ChevronRight}
            aria-label={texts.next}
            disabled={page === count - 1}
            onClick={() => turn(1)}
          />
          <IconButton icon={ChevronUp} aria-label={texts.showWeek} autoFocus onClick={onClose} />
        </span>
      </div>
      <WeekdayInitialsRow />
      <SwipeablePager key={`${first}`} controller={controller} count={count}>
        {each => <Month month={first.add({ months: each })} today={today} dotsOf={dotsOf} />}
      </SwipeablePager>
    </>
  )
}

function Month({
  month,
  today,
  dotsOf,
}: Pick<MonthsProps, 'today' | 'dotsOf'> & { readonly month: Temporal.PlainDate }) {
  const blanks = getDatesInSameWeek(month).findIndex(day => day.equals(month))
  const days = Array.from({ length: month.daysInMonth }, (_, at) => month.add({ days: at }))
  return (
    <ul className={styles.days} data-month style={{ '--first': blanks + 1 } as React.CSSProperties}>
      {days.map(day => (
        <FeederCalendarDayWidget key={day.day} day={day} isToday={day.equals(today)} dots={dotsOf(day)} />
      ))}
    </ul>
  )
}

/** The month in which the feeder was set up. The earliest possible one until that is known. */
function useFirstMonth(feeder: AppCameraModel, today: Temporal.PlainDate): Temporal.PlainDate {
  const cameras = useDependency(CamerasUseCase)
  const [since, setSince] = useState(feeder.onboardingDate)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the date only depends on the feeder's ID
  useEffect(() => void cameras.loadOnboardingDate(feeder).then(setSince), [cameras, feeder.id])
  const first = getDeviceSetupDate({ onboardingDate: since }) ?? earliestPossibleDeviceSetupDate
  const key = `${getFirstDayOfMonth(Temporal.PlainDate.compare(first, today) < 0 ? first : today)}`
  return useMemo(() => Temporal.PlainDate.from(key), [key])
}
