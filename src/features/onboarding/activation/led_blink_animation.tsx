import { useEffect, useState } from 'react'
import styles from './led_blink_animation.module.css'

const stepMs = 1500
/** How many lights are on in each step, from the left. */
const litCounts = [0, 1, 0, 1, 2, 1, 2, 3, 2, 3]

/** Shows how the device's lights blink while it searches for a signal, so that the user can compare them. */
export function LedBlinkAnimation() {
  const [step, setStep] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => setStep(current => (current + 1) % litCounts.length), stepMs)
    return () => clearInterval(timer)
  }, [])
  return (
    <div className={styles.lights} aria-hidden="true">
      {[1, 2, 3].map(light => (
        <span key={light} data-lit={light <= (litCounts[step] ?? 0)} />
      ))}
    </div>
  )
}
