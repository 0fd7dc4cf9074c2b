import { useEffect, useState } from 'react'
import { defer, filter, fromEvent, interval, map, NEVER, share, startWith, withLatestFrom } from 'rxjs'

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

/** Who hasn't seen a series after so many times looks elsewhere. */
export const rounds = 3

/**
 * Counts the turns of pictures that show one after the other, a second each, until all have been seen some times. For
 * who wants no motion there is none.
 */
export function useTurns(count: number, most = rounds * count): number {
  const [turn, setTurn] = useState(0)
  const isOver = count < 2 || turn >= most
  useEffect(() => {
    if (isOver) return
    const going = turns.subscribe(() => setTurn(last => last + 1))
    return () => going.unsubscribe()
  }, [isOver])
  return turn
}
