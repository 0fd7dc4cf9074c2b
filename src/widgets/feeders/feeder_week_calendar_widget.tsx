import { ChevronRight } from 'lucide-react'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { getDatesInSameWeek } from '../../utils/calendar_periods'
import { Icon } from '../icons/icon'
import { feederStatusAndCalendarTexts as texts } from './feeder_status_and_calendar_texts'
import styles from './feeder_week_calendar_widget.module.css'
import { FeederCalendarDayWidget } from './feeding_dots_of_day'
import { useFeedingCalendarDots, useTodayInFeederTimeZone } from './use_feeding_calendar_dots'

interface FeederWeekCalendarWidgetProps {
  readonly camera: AppCameraModel
  /** Called on a tap anywhere on the week. */
  readonly onOpen: () => void
}

/** The current week of a feeder, day by day. */
export function FeederWeekCalendarWidget({ camera, onOpen }: FeederWeekCalendarWidgetProps) {
  const today = useTodayInFeederTimeZone(camera)
  const dotsOf = useFeedingCalendarDots(camera, today)
  return (
    <div className={styles.week}>
      <ul
        className={styles.days}
        aria-label={texts.week(camera.name)}
        data-testid={`deviceList_calendar|${camera.name}`}
      >
        {getDatesInSameWeek(today).map(day => (
          <FeederCalendarDayWidget
            key={`${day}`}
            day={day}
            isToday={day.equals(today)}
            hasWeekday
            dots={dotsOf(day)}
            feeder={camera.name}
          />
        ))}
      </ul>
      <Icon of={ChevronRight} size={20} className={styles.more} />
      <button type="button" className={styles.open} aria-label={texts.openWeek(camera.name)} onClick={onOpen} />
    </div>
  )
}
