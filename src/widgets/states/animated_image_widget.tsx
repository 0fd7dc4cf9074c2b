import { type ReactNode, useEffect, useState } from 'react'
import { defer, filter, fromEvent, interval, map, NEVER, share, startWith, withLatestFrom } from 'rxjs'
import styles from './animated_image_widget.module.css'

interface AnimatedImageProps {
  readonly count: number
  readonly image: (index: number) => ReactNode
}

const imageStaysMs = 1000

/** One clock for all. It rests while something scrolls: then nobody looks, and the phone has enough to do. */
const turns = defer(() => {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return NEVER
  const scrolled = fromEvent(document, 'scroll', { capture: true, passive: true })
  const scrolledAt = scrolled.pipe(
    map(({ timeStamp }) => timeStamp),
    startWith(Number.NEGATIVE_INFINITY),
  )
  return interval(imageStaysMs).pipe(
    withLatestFrom(scrolledAt),
    filter(([, at]) => !document.hidden && performance.now() - at > imageStaysMs),
  )
}).pipe(share())

/**
 * Pictures that belong together take turns, a second each. All but the first are only made a turn before they are needed,
 * and what is still on its way lets the one before be seen. For who wants no motion the first stands still.
 */
export function AnimatedImageWidget({ count, image }: AnimatedImageProps) {
  const [turn, setTurn] = useState(0)
  useEffect(() => {
    if (count < 2) return
    const going = turns.subscribe(() => setTurn(last => last + 1))
    return () => going.unsubscribe()
  }, [count])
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
