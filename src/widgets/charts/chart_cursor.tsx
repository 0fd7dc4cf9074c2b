import { bisectCenter } from 'd3-array'
import { type CSSProperties, type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react'
import text from '../../theme/text.module.css'
import styles from './chart_cursor.module.css'
import type { ChartPlace } from './chart_places'
import { chartTexts } from './chart_texts'

/** A value as people read it, and where it is drawn. */
export interface Reading {
  /** Says which one it is where there are several. */
  readonly name: string
  /** Undefined where nothing was measured. */
  readonly text: string | undefined
  readonly color: string
  /** In hundredths of the height, from the top. */
  readonly y: number | undefined
}

interface ChartCursorProps {
  readonly title: string
  readonly places: readonly ChartPlace[]
  readonly positions: readonly number[]
  readonly readingsAt: (place: number) => readonly Reading[]
}

/** So long a finger rests before it means the chart: one that scrolls or turns the page has moved on by then. */
const restMs = 120
/** So far a finger strays that means to stay. */
const slop = 6

/**
 * Shows the values at a place above the chart, where the finger doesn't cover them. The mouse draws it along, and so
 * does a finger that has rested first; with the keyboard the arrows do.
 */
export function ChartCursor({ title, places, positions, readingsAt }: ChartCursorProps) {
  const [place, setPlace] = useState<number>()
  const surface = useRef<HTMLDivElement>(null)
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined)
  const isReading = useRef(false)
  const touchedAt = useRef({ x: 0, y: 0 })
  useEffect(() => () => clearTimeout(resting.current), [])
  useEffect(() => {
    // While a finger reads the chart the page under it keeps still. React's own listeners are too late to say so.
    const hold = (event: TouchEvent) => {
      if (isReading.current && event.cancelable) event.preventDefault()
    }
    const touched = surface.current
    touched?.addEventListener('touchmove', hold, { passive: false })
    return () => touched?.removeEventListener('touchmove', hold)
  }, [])

  const last = places.length - 1
  const current = Math.min(place ?? last, last)
  const readings = readingsAt(current)

  const placeUnder = (event: PointerEvent) => {
    const { left, width } = event.currentTarget.getBoundingClientRect()
    return bisectCenter(positions, ((event.clientX - left) / width) * 100)
  }
  const leave = () => {
    clearTimeout(resting.current)
    isReading.current = false
    setPlace(undefined)
  }
  const press = (event: PointerEvent<HTMLElement>) => {
    event.currentTarget.setPointerCapture(event.pointerId)
    touchedAt.current = { x: event.clientX, y: event.clientY }
    const under = placeUnder(event)
    if (event.pointerType === 'mouse') return setPlace(under)
    resting.current = setTimeout(() => {
      isReading.current = true
      setPlace(under)
    }, restMs)
  }
  const move = (event: PointerEvent) => {
    const { x, y } = touchedAt.current
    if (event.pointerType === 'mouse' || isReading.current) setPlace(placeUnder(event))
    else if (Math.hypot(event.clientX - x, event.clientY - y) > slop) clearTimeout(resting.current)
  }
  const pressKey = (event: KeyboardEvent) => {
    const next = placeAfterKey(event.key, current, last)
    if (next === undefined) return
    event.preventDefault()
    setPlace(Math.min(last, Math.max(0, next)))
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
      aria-valuetext={[places[current]?.title, ...readings.map(describe)].join(', ')}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={leave}
      onPointerCancel={leave}
      onPointerLeave={leave}
      onKeyDown={pressKey}
      onBlur={leave}
    >
      {place !== undefined && (
        <div className={styles.cursor} style={{ '--x': `${positions[current] ?? 0}%` } as CSSProperties}>
          <div className={styles.line} />
          {readings.map(({ name, color, y }) => (
            <i key={name} style={{ top: `${y ?? 100}%`, borderColor: color }} hidden={y === undefined} />
          ))}
          <Tip title={places[current]?.title ?? ''} readings={readings} />
        </div>
      )}
    </div>
  )
}

function Tip({ title, readings }: { readonly title: string; readonly readings: readonly Reading[] }) {
  const [main, ...others] = readings
  const known = others.filter(each => each.text !== undefined)
  return (
    <div className={styles.tip}>
      <span className={text.labelMedium}>{title}</span>
      <strong className={text.titleLarge}>{main?.text ?? chartTexts.noData}</strong>
      {known.length > 0 && (
        <span className={text.labelMedium}>{known.map(each => `${each.name}: ${each.text}`).join('  ')}</span>
      )}
    </div>
  )
}

const describe = ({ name, text }: Reading) => `${name} ${text ?? chartTexts.noData}`.trim()

function placeAfterKey(key: string, place: number, last: number): number | undefined {
  const page = Math.max(1, Math.round(last / 10))
  switch (key) {
    case 'ArrowLeft':
    case 'ArrowDown':
      return place - 1
    case 'ArrowRight':
    case 'ArrowUp':
      return place + 1
    case 'PageDown':
      return place - page
    case 'PageUp':
      return place + page
    case 'Home':
      return 0
    case 'End':
      return last
  }
}
