import { type ReactNode, useEffect, useState } from 'react'
import styles from './animated_image_widget.module.css'

interface AnimatedImageProps {
  readonly count: number
  readonly image: (index: number) => ReactNode
}

const imageStaysMs = 1000

/** The parts of one photo take turns, a second each. One alone stands still, and so do all for who wants no motion. */
export function AnimatedImageWidget({ count, image }: AnimatedImageProps) {
  const [turn, setTurn] = useState(0)
  useEffect(() => {
    if (count < 2 || matchMedia('(prefers-reduced-motion: reduce)').matches) return
    const timer = setInterval(() => setTurn(last => last + 1), imageStaysMs)
    return () => clearInterval(timer)
  }, [count])
  if (count === 1) return image(0)
  return (
    <div className={styles.frame}>
      {Array.from({ length: count }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a part is known by its place
        <div key={index} hidden={index !== turn % count}>
          {image(index)}
        </div>
      ))}
    </div>
  )
}
