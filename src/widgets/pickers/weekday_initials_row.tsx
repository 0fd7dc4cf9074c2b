import text from '../../theme/text.module.css'
import { getWeekdayThatStartsWeek } from '../../utils/calendar_periods'
import { weekdayNames } from '../../utils/format_texts'
import styles from './weekday_initials_row.module.css'

/**
 * Initials of the weekdays, above a calendar. Screen readers skip them, since the label of each day contains its
 * weekday.
 */
export function WeekdayInitialsRow() {
  const start = getWeekdayThatStartsWeek() - 1
  return (
    <div className={`${styles.weekdays} ${text.bodySmall}`} aria-hidden="true">
      {[...weekdayNames.slice(start), ...weekdayNames.slice(0, start)].map(name => (
        <span key={name}>{name.slice(0, 1)}</span>
      ))}
    </div>
  )
}
