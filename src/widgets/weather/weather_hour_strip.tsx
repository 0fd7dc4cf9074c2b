import {
  type CSSProperties,
  type ReactNode,
  type Ref,
  useEffectEvent,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from 'react'
import text from '../../theme/text.module.css'
import { getTextScale } from '../../theme/text_scale'
import { getShortWeekdayName } from '../../utils/date_formats'
import styles from './weather_hour_strip.module.css'
import { weatherTexts as texts } from './weather_texts'

export interface WeatherHourStripItem {
  readonly key: number
  /** The day that this hour belongs to. Determines the buttons for days above the hours. */
  readonly date: Temporal.PlainDate
  /** Label for screen readers. */
  readonly label: string
  readonly content: ReactNode
  readonly testId?: string
}

interface WeatherHourStripProps {
  readonly label: string
  readonly hours: readonly WeatherHourStripItem[]
  readonly selected: number
  readonly onSelect: (index: number) => void
  /** Prefix of the test IDs of the days. */
  readonly testId?: string
  /**
   * Receives a function that scrolls the strip to an hour, without an animation. Use this function if the user can
   * also select the hour elsewhere, such as in a chart. The strip then calls `onSelect` as after a swipe.
   */
  readonly scrollRef?: Ref<(index: number) => void>
}

const hourPx = () => 72 * getTextScale()

/**
 * Strip of hours that scrolls behind a fixed frame, which marks the selected hour. Users can swipe it, tap an hour, or
 * use the arrow keys. The row of days above it shows how far they have scrolled.
 */
export function WeatherHourStrip({ label, hours, selected, onSelect, testId, scrollRef }: WeatherHourStripProps) {
  const strip = useRef<HTMLDivElement>(null)
  const name = useId()
  const widthPx = () => (strip.current?.scrollWidth ? hourPx() : 1)
  // Runs on mount, and again when the page becomes visible: hidden elements lose their scroll position.
  const showSelected = useEffectEvent(() => {
    if (strip.current) strip.current.scrollLeft = selected * hourPx()
  })
  useLayoutEffect(() => showSelected(), [])

  useImperativeHandle(
    scrollRef,
    () => index => strip.current?.scrollTo({ left: index * widthPx(), behavior: 'instant' }),
  )

  const reportSelection = () => {
    const index = Math.round((strip.current?.scrollLeft ?? 0) / widthPx())
    if (index !== selected && hours[index]) onSelect(index)
  }
  const moveTo = (index: number) => {
    const prefersReducedMotion = matchMedia('(prefers-reduced-motion: reduce)').matches
    strip.current?.scrollTo({ left: index * widthPx(), behavior: prefersReducedMotion ? 'instant' : 'smooth' })
  }
  return (
    <div className={styles.all}>
      <Days hours={hours} selected={selected} onSelect={moveTo} testId={testId} />
      <div className={styles.window}>
        <div ref={strip} className={styles.strip} role="radiogroup" aria-label={label} onScroll={reportSelection}>
          {hours.map((hour, index) => (
            <label key={hour.key} className={styles.hour} data-selected={index === selected} data-testid={hour.testId}>
              <input
                type="radio"
                name={name}
                aria-label={hour.label}
                checked={index === selected}
                onChange={() => moveTo(index)}
              />
              <span className={styles.content} aria-hidden="true">
                {hour.content}
              </span>
            </label>
          ))}
        </div>
        <div className={styles.frame} />
      </div>
    </div>
  )
}

function Days({
  hours,
  selected,
  onSelect,
  testId,
}: Pick<WeatherHourStripProps, 'hours' | 'selected' | 'onSelect' | 'testId'>) {
  const starts = hours.flatMap(({ date }, index) => (hours[index - 1]?.date.equals(date) ? [] : [{ date, index }]))
  if (starts.length < 2) return null
  return (
    <fieldset className={`${styles.days} ${text.labelMedium}`} aria-label={texts.days}>
      {starts.map(({ date, index }, day) => {
        const end = starts[day + 1]?.index ?? hours.length
        const reached = Math.min(1, Math.max(0, (selected - index) / Math.max(1, end - index - 1)))
        const label = `${getShortWeekdayName(date)} ${date.day}`
        return (
          <button
            key={date.toString()}
            type="button"
            className={styles.day}
            aria-current={selected >= index && selected < end ? 'date' : undefined}
            style={{ '--reached': reached } as CSSProperties}
            onClick={() => onSelect(index)}
            data-testid={testId && `${testId}_day_chip|${label}`}
          >
            <span data-testid={testId && `${testId}_day_chip_label|${label}`}>{label}</span>
          </button>
        )
      })}
    </fieldset>
  )
}
