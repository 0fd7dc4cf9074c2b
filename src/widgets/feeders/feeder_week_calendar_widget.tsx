import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { weekOf } from '../../utils/periods'
import { FeederCalendarDayWidget } from './feeder_day'
import { feederTexts as texts } from './feeder_texts'
import styles from './feeder_week_calendar_widget.module.css'
import { useFeederToday, useFeedingDots } from './use_feeding_dots'

/** The present week of a feeder, day by day. */
export function FeederWeekCalendarWidget({ camera }: { readonly camera: AppCameraModel }) {
  const today = useFeederToday(camera)
  const dotsOf = useFeedingDots(camera, today)
  return (
    <ul className={styles.week} aria-label={texts.week(camera.name)} data-testid={`deviceList_calendar|${camera.name}`}>
      {weekOf(today).map(day => (
        <FeederCalendarDayWidget key={`${day}`} day={day} isToday={day.equals(today)} hasWeekday dots={dotsOf(day)} />
      ))}
    </ul>
  )
}
