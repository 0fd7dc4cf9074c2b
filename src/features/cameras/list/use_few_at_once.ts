import type { Key } from 'react'
import { useEffect, useReducer, useRef } from 'react'

const mostAtOnce = 1

/**
 * Lets a list grow by what is seen and little more with each frame: a handful of new cards in one go would hold up the
 * finger that scrolls.
 */
export function useFewAtOnce<Item extends { readonly key: Key }>(
  items: readonly Item[],
  isSeen: (item: Item) => boolean,
): readonly Item[] {
  const drawn = useRef<ReadonlySet<Key>>(new Set())
  const [, drawMore] = useReducer((frames: number) => frames + 1, 0)
  let left = mostAtOnce
  const shown = items.filter(item => drawn.current.has(item.key) || isSeen(item) || left-- > 0)
  useEffect(() => {
    drawn.current = new Set(shown.map(({ key }) => key))
    if (shown.length === items.length) return
    const frame = requestAnimationFrame(drawMore)
    return () => cancelAnimationFrame(frame)
  })
  return shown
}
