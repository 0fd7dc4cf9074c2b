import { useEffect, useState } from 'react'
import styles from './led_blink_animation.module.css'

const everyMs = 1500
/** How many lights are on, from the left: one blinks twice, and then they build up. */
const pattern = [0, 1, 0, 1, 2, 1, 2, 3, 2, 3]

/** The lights of a device as it finds its signal, beside the real ones. */
export function LedBlinkAnimation() {
  const [step, setStep] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => setStep(now => (now + 1) % pattern.length), everyMs)
    return () => clearInterval(timer)
  }, [])
  return (
    <div className={styles.lights} aria-hidden="true">
      {[1, 2, 3].map(light => (
        <span key={light} data-lit={light <= (pattern[step] ?? 0)} />
      ))}
    </div>
  )
}
