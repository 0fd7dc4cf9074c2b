import { useEffect, useState } from 'react'
import { defer, filter, fromEvent, interval, map, NEVER, share, startWith, withLatestFrom } from 'rxjs'

const imageStaysMs = 1000

/**
 * Timer shared by all slideshows, so that their images change at the same time. It pauses while the app is hidden, and
 * while something scrolls, to save the phone's resources.
 */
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

/** How many times a slideshow shows all its images before it stops. */
export const slideshowRepeatCount = 3

/**
 * Timer of a slideshow: counts the seconds until all images have been shown a few times. Stays at 0 for users who
 * prefer reduced motion.
 */
export function useElapsedSlideshowSeconds(count: number, most = slideshowRepeatCount * count): number {
  const [turn, setTurn] = useState(0)
  const isOver = count < 2 || turn >= most
  useEffect(() => {
    if (isOver) return
    const subscription = turns.subscribe(() => setTurn(last => last + 1))
    return () => subscription.unsubscribe()
  }, [isOver])
  return turn
}
