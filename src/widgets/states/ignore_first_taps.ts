const ignoredMs = 700

/**
 * Call this when an element has appeared by itself. Taps on it are ignored for a moment, and also on the siblings below,
 * which it has moved: they were meant for what was there before. The page around them can still be scrolled.
 */
export function ignoreFirstTaps(element: Element | null | undefined): void {
  for (let each = element; each; each = each.nextElementSibling)
    each.animate({ pointerEvents: ['none', 'none'] }, ignoredMs)
}

/**
 * For the `ref` of an error that disappears by itself. Then ignores taps on what takes its place and on what moves up:
 * they were meant for "Try again", or for what was there before.
 */
export function ignoreTapsAfterwards(error: Element | null): (() => void) | undefined {
  if (!error) return undefined
  return () => {
    const { parentElement, previousElementSibling: above } = error
    // React removes the error and adds the new content right after this.
    queueMicrotask(() => ignoreFirstTaps(above ? above.nextElementSibling : parentElement?.firstElementChild))
  }
}
