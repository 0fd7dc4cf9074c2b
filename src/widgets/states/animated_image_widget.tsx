import type { ReactNode } from 'react'
import styles from './animated_image_widget.module.css'
import { rounds, useTurns } from './use_turns'

interface AnimatedImageProps {
  readonly count: number
  readonly image: (index: number) => ReactNode
  /** For who looks at nothing else. Others see them a few times, and then the first. */
  readonly isEndless?: boolean
}

/**
 * Pictures that belong together take turns, a second each. All but the first are only made a turn before they are needed,
 * and what is still on its way lets the one before be seen. For who wants no motion the first stands still.
 */
export function AnimatedImageWidget({ count, image, isEndless = false }: AnimatedImageProps) {
  const turn = useTurns(count, isEndless ? Number.POSITIVE_INFINITY : rounds * count + 1)
  const shown = Math.max(0, turn - 1) % count
  return (
    <div className={styles.frame}>
      {Array.from({ length: Math.min(count, turn + 1) }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a part is known by its place
        <div key={index} hidden={index > shown}>
          {image(index)}
        </div>
      ))}
    </div>
  )
}
