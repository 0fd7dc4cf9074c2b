import { bisectCenter } from 'd3-array'
import { type CSSProperties, type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react'
import text from '../../theme/text.module.css'
import styles from './chart_cursor.module.css'
import { chartTexts } from './chart_texts'
import type { XAxisPoint } from './x_axis_points'

/** A formatted value and its position in the chart. */
export interface FormattedChartValue {
  /** Label in front of the value, to tell several values apart. Can be empty if there is only one value. */
  readonly name: string
  /** Undefined if nothing was measured. */
  readonly text: string | undefined
  readonly color: string
  /** In percent of the chart's height, from the top. */
  readonly y: number | undefined
}

interface ChartCursorProps {
  readonly title: string
  readonly points: readonly XAxisPoint[]
  readonly positions: readonly number[]
  readonly readingsAt: (index: number) => readonly FormattedChartValue[]
}

/**
 * How long a finger must rest before the cursor appears. A finger that moves earlier scrolls the page or turns to
 * another period.
 */
const holdMs = 120
/** A finger that moves less than this still counts as resting. */
const tolerancePx = 6

/**
 * Cursor that selects a point in time, and shows its values above the chart, where the finger doesn't cover them. The
 * user moves it with the mouse, with a finger after a short hold, or with the arrow keys.
 */
export function ChartCursor({ title, points, positions, readingsAt }: ChartCursorProps) {
  const [index, setIndex] = useState<number>()
  const surface = useRef<HTMLDivElement>(null)
  const holdTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const isReading = useRef(false)
  const touchedAt = useRef({ x: 0, y: 0 })
  useEffect(() => () => clearTimeout(holdTimer.current), [])
  useEffect(() => {
    // Prevents scrolling while a finger moves the cursor. React's own touch listeners are passive, so they can't.
    const preventScroll = (event: TouchEvent) => {
      if (isReading.current && event.cancelable) event.preventDefault()
    }
    const surfaceElement = surface.current
    surfaceElement?.addEventListener('touchmove', preventScroll, { passive: false })
    return () => surfaceElement?.removeEventListener('touchmove', preventScroll)
  }, [])

  const last = points.length - 1
  const current = Math.min(index ?? last, last)
  const readings = readingsAt(current)

  const indexUnder = (event: PointerEvent) => {
    const { left, width } = event.currentTarget.getBoundingClientRect()
    return bisectCenter(positions, ((event.clientX - left) / width) * 100)
  }
  const hideCursor = () => {
    clearTimeout(holdTimer.current)
    isReading.current = false
    setIndex(undefined)
  }
  const press = (event: PointerEvent<HTMLElement>) => {
    event.currentTarget.setPointerCapture(event.pointerId)
    touchedAt.current = { x: event.clientX, y: event.clientY }
    const under = indexUnder(event)
    if (event.pointerType === 'mouse') return setIndex(under)
    holdTimer.current = setTimeout(() => {
      isReading.current = true
      setIndex(under)
    }, holdMs)
  }
  const move = (event: PointerEvent) => {
    const { x, y } = touchedAt.current
    if (event.pointerType === 'mouse' || isReading.current) setIndex(indexUnder(event))
    else if (Math.hypot(event.clientX - x, event.clientY - y) > tolerancePx) clearTimeout(holdTimer.current)
  }
  const pressKey = (event: KeyboardEvent) => {
    const next = indexAfterKey(event.key, current, last)
    if (next === undefined) return
    event.preventDefault()
    setIndex(Math.min(last, Math.max(0, next)))
  }

  return (
    <div
      ref={surface}
      className={styles.surface}
      role="slider"
      tabIndex={0}
      aria-label={title}
      aria-valuemin={0}
      aria-valuemax={last}
      aria-valuenow={current}
      aria-valuetext={[points[current]?.title, ...readings.map(describe)].join(', ')}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={hideCursor}
      onPointerCancel={hideCursor}
      onPointerLeave={hideCursor}
      onKeyDown={pressKey}
      onBlur={hideCursor}
    >
      {index !== undefined && (
        <div className={styles.cursor} style={{ '--x': `${positions[current] ?? 0}%` } as CSSProperties}>
          <div className={styles.line} />
          {readings.map(({ name, color, y }) => (
            <i key={name} style={{ top: `${y ?? 100}%`, borderColor: color }} hidden={y === undefined} />
          ))}
          <Tip title={points[current]?.title ?? ''} readings={readings} />
        </div>
      )}
    </div>
  )
}

function Tip({ title, readings }: { readonly title: string; readonly readings: readonly FormattedChartValue[] }) {
  const [main, ...others] = readings
  const measured = others.filter(each => each.text !== undefined)
  return (
    <div className={styles.tip}>
      <span className={text.labelMedium}>{title}</span>
      <strong className={text.titleLarge}>{main?.text ?? chartTexts.noData}</strong>
      {measured.length > 0 && (
        <span className={text.labelMedium}>{measured.map(each => `${each.name}: ${each.text}`).join('  ')}</span>
      )}
    </div>
  )
}

const describe = ({ name, text }: FormattedChartValue) => `${name} ${text ?? chartTexts.noData}`.trim()

function indexAfterKey(key: string, index: number, last: number): number | undefined {
  const bigStep = Math.max(1, Math.round(last / 10))
  switch (key) {
    case 'ArrowLeft':
    case 'ArrowDown':
      return index - 1
    case 'ArrowRight':
    case 'ArrowUp':
      return index + 1
    case 'PageDown':
      return index - bigStep
    case 'PageUp':
      return index + bigStep
    case 'Home':
      return 0
    case 'End':
      return last
  }
}
