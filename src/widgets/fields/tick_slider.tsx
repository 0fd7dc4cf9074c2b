import styles from './tick_slider.module.css'

interface TickSliderProps {
  readonly label: string
  /** What can be chosen, from one end to the other. */
  readonly values: readonly number[]
  readonly value: number
  readonly onValue: (value: number) => void
  /** The value as a reader shall hear it. */
  readonly textOf: (value: number) => string
}

/** More marks than that would be a grey bar. */
const mostTicks = 31

/** Picks one of a few numbers by sliding. Each has its mark; those up to the thumb are lit. */
export function TickSlider({ label, values, value, onValue, textOf }: TickSliderProps) {
  const last = values.length - 1
  const at = Math.max(0, values.indexOf(value))
  return (
    <div className={styles.slider} style={{ '--share': last > 0 ? at / last : 0 }}>
      <div className={styles.ticks} hidden={values.length > mostTicks}>
        {values.map((each, index) => (
          <span key={each} data-lit={index <= at} />
        ))}
      </div>
      <input
        type="range"
        className={styles.input}
        min={0}
        max={last}
        value={at}
        aria-label={label}
        aria-valuetext={textOf(value)}
        onChange={event => onValue(values[Number(event.target.value)] ?? value)}
      />
    </div>
  )
}
