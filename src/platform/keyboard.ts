/** Minimum height of a keyboard in pixels. Smaller changes of the visible height come from the browser's toolbars. */
const minKeyboardPx = 100

/**
 * Keeps pages above the keyboard of iPhones, which covers the page instead of resizing it. Sets two CSS variables:
 * `--room` is the app's distance from each edge of the screen, `--keyboard` the height that is covered at the bottom.
 * Other phones resize the page themselves.
 */
export function keepPagesAboveKeyboard(root: HTMLElement, view = window.visualViewport): void {
  if (!view) return
  let wasCovered = false
  const update = () => {
    const covered = root.clientHeight - view.height
    // Zooming in also makes the viewport smaller, which must not count as a keyboard.
    const isCovered = covered > minKeyboardPx && Math.abs(view.scale - 1) < 0.01
    if (!isCovered && !wasCovered) return
    const below = isCovered ? Math.max(0, covered - view.offsetTop) : 0
    root.style.setProperty('--room', isCovered ? `${view.offsetTop}px 0 ${below}px` : '0')
    root.style.setProperty('--keyboard', `${below}px`)
    // Scroll to the focused field again. The phone has already scrolled to it, but before the page became smaller, so
    // the field may be hidden.
    if (isCovered && !wasCovered) document.activeElement?.scrollIntoView({ block: 'nearest' })
    wasCovered = isCovered
  }
  view.addEventListener('resize', update)
  view.addEventListener('scroll', update)
}
