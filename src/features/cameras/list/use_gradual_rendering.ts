import type { Key } from 'react'
import { useEffect, useReducer, useRef } from 'react'

const newItemsPerFrame = 1

/**
 * Renders a list step by step: the visible items at once, and one more with each frame. Rendering many items in one
 * frame would interrupt scrolling.
 */
export function useGradualRendering<Item extends { readonly key: Key }>(
  items: readonly Item[],
  isSeen: (item: Item) => boolean,
): readonly Item[] {
  const rendered = useRef<ReadonlySet<Key>>(new Set())
  const [, renderMore] = useReducer((frames: number) => frames + 1, 0)
  let remaining = newItemsPerFrame
  const shown = items.filter(item => rendered.current.has(item.key) || isSeen(item) || remaining-- > 0)
  useEffect(() => {
    rendered.current = new Set(shown.map(({ key }) => key))
    if (shown.length === items.length) return
    const frame = requestAnimationFrame(renderMore)
    return () => cancelAnimationFrame(frame)
  })
  return shown
}
