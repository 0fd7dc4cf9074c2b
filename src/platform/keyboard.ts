/** Bars of the browser that come and go take less. */
const leastKeyboard = 100

/**
 * The keyboard of iPhones lies over the page instead of making it smaller, and what stands at a page's foot with it. So
 * the app keeps to what is left, by `--room` and `--keyboard`. Elsewhere the page has that height already.
 */
export function stayAboveKeyboard(root: HTMLElement, view = window.visualViewport): void {
  if (!view) return
  let wasCovered = false
  const fit = () => {
    const covered = root.clientHeight - view.height
    // Who has enlarged the page with two fingers sees less of it too.
    const isCovered = covered > leastKeyboard && Math.abs(view.scale - 1) < 0.01
    if (!isCovered && !wasCovered) return
    const below = isCovered ? Math.max(0, covered - view.offsetTop) : 0
    root.style.setProperty('--room', isCovered ? `${view.offsetTop}px 0 ${below}px` : '0')
    root.style.setProperty('--keyboard', `${below}px`)
    // The phone has shown the field where it stood before.
    if (isCovered && !wasCovered) document.activeElement?.scrollIntoView({ block: 'nearest' })
    wasCovered = isCovered
  }
  view.addEventListener('resize', fit)
  view.addEventListener('scroll', fit)
}
