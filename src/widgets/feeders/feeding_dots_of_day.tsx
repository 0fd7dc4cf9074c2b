import type { FeederTimeSlotDot } from '../../domain/feeders/feeding_calendar_dots'
import text from '../../theme/text.module.css'
import { getMonthName } from '../../utils/date_formats'
import { weekdayNames } from '../../utils/format_texts'
import { feederStatusAndCalendarTexts as texts } from './feeder_status_and_calendar_texts'
import styles from './feeding_dots_of_day.module.css'

interface FeederDotsWidgetProps {
  /** The feedings of the day. Undefined while they are unknown. */
  readonly dots: readonly FeederTimeSlotDot[] | undefined
  readonly size?: 'usual' | 'large'
  /** The feeder's name, which becomes part of the test IDs on device cards. */
  readonly feeder?: string
}

const maxDots = 3

/**
 * Dots for the feedings of one day. A filled dot is a feeding that has taken place, an outlined dot is one that is only
 * planned. A bar means that no program is active.
 */
export function FeederDotsWidget({ dots, size = 'usual', feeder }: FeederDotsWidgetProps) {
  if (!dots) return <span className={styles.dots} data-size={size} data-unknown aria-hidden="true" />
  const shown = dots.length > maxDots ? dots.slice(0, maxDots - 1) : dots
  const allKey = feeder === undefined ? 'deviceList_dots' : `deviceList_date_dots_${feeder}`
  const dotKey = feeder === undefined ? 'deviceList_dot' : `deviceList_date_dot_${feeder}`
  return (
    <span className={styles.dots} data-size={size} aria-hidden="true" data-testid={`${allKey}|${dots.length}`}>
      {shown.map(({ color, isCompleted, isEnabled }, at) => (
        <i
          // biome-ignore lint/suspicious/noArrayIndexKey: two programs may look the same
          key={at}
          className={isEnabled ? styles.dot : styles.bar}
          data-testid={`${dotKey}|${at}_${isEnabled ? 'enabled' : 'disabled'}_${isCompleted ? 'completed' : 'pending'}`}
          style={{ borderColor: color, background: isCompleted || !isEnabled ? color : undefined }}
        />
      ))}
      {dots.length > shown.length && <span className={styles.more}>+{dots.length - shown.length}</span>}
    </span>
  )
}

/** Describes a day's feedings for screen readers. On the screen, each feeding is a dot. */
function dotsInWords(dots: readonly FeederTimeSlotDot[] | undefined): string {
  if (!dots) return texts.unknown
  if (dots.some(({ isEnabled, isCompleted }) => !isEnabled && !isCompleted)) return texts.nothing
  const done = dots.filter(({ isCompleted }) => isCompleted).length
  const parts = [done > 0 && texts.done(done), dots.length > done && texts.open(dots.length - done)]
  return parts.filter(Boolean).join(', ') || texts.noFeeding
}

interface FeederCalendarDayWidgetProps extends FeederDotsWidgetProps {
  readonly day: Temporal.PlainDate
  readonly isToday: boolean
  /** Shows the weekday if there is no row of weekdays above. */
  readonly hasWeekday?: boolean
}

/** One day of a feeder's calendar. */
export function FeederCalendarDayWidget({
  day,
  isToday,
  hasWeekday = false,
  dots,
  feeder,
}: FeederCalendarDayWidgetProps) {
  const weekday = weekdayNames[day.dayOfWeek - 1] ?? ''
  const name = `${weekday}, ${getMonthName(day)} ${day.day}`
  return (
    <li className={styles.day} data-today={isToday || undefined} data-testid={`feeder_day|${day}`}>
      <span
        className={styles.spoken}
        data-testid={feeder && `deviceList_calendar_day_${day.day}|${feeder}`}
      >{`${isToday ? texts.today(name) : name}: ${dotsInWords(dots)}`}</span>
      {hasWeekday && (
        <span className={`${styles.weekday} ${text.bodySmall}`} aria-hidden="true">
          {weekday.slice(0, 1)}
        </span>
      )}
      <span
        className={`${styles.number} ${text.labelLarge}`}
        aria-hidden="true"
        data-testid={`deviceList_day_label|current_${isToday}`}
      >
        {day.day}
      </span>
      <FeederDotsWidget dots={dots} />
    </li>
  )
}
