import styles from './tick_slider.module.css'

interface TickSliderProps {
  readonly label: string
  /** The possible values, in order. */
  readonly values: readonly number[]
  readonly value: number
  readonly onValue: (value: number) => void
  /** Text of a value for screen readers. */
  readonly textOf: (value: number) => string
}

/** With more ticks than this, the slider would look like a gray bar. */
const maxTicks = 31

/** Slider for a small number of values. Each value has a tick; those up to the thumb are highlighted. */
export function TickSlider({ label, values, value, onValue, textOf }: TickSliderProps) {
  const last = values.length - 1
  const valueIndex = Math.max(0, values.indexOf(value))
  return (
    <div className={styles.slider} style={{ '--share': last > 0 ? valueIndex / last : 0 }}>
      <div className={styles.ticks} hidden={values.length > maxTicks}>
        {values.map((each, index) => (
          <span key={each} data-lit={index <= valueIndex} />
        ))}
      </div>
      <input
        type="range"
        className={styles.input}
        min={0}
        max={last}
        value={valueIndex}
        aria-label={label}
        aria-valuetext={textOf(value)}
        onChange={event => onValue(values[Number(event.target.value)] ?? value)}
      />
    </div>
  )
}
