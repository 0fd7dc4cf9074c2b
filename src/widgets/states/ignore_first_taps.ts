const ignoredMs = 700

/**
 * Call this when an element has appeared by itself. Taps on it are ignored for a moment, and also on the siblings below,
 * which it has moved: they were meant for what was there before. Scrolling still works.
 */
export function ignoreFirstTaps(element: Element | null): void {
  for (let each = element; each; each = each.nextElementSibling)
    each.animate({ pointerEvents: ['none', 'none'] }, ignoredMs)
}
