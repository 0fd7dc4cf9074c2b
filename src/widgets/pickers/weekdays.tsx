import text from '../../theme/text.module.css'
import { weekdayNames } from '../../utils/format_texts'
import { firstDayOfWeek } from '../../utils/periods'
import styles from './weekdays.module.css'

/** Above seven columns of days, which say by themselves what they are. */
export function Weekdays() {
  const start = firstDayOfWeek() - 1
  return (
    <div className={`${styles.weekdays} ${text.bodySmall}`} aria-hidden="true">
      {[...weekdayNames.slice(start), ...weekdayNames.slice(0, start)].map(name => (
        <span key={name}>{name.slice(0, 1)}</span>
      ))}
    </div>
  )
}
