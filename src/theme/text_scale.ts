/** Returns the user's text size, 1 by default. Slow, since it can force the browser to update the layout. */
export const getTextScale = (): number => Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16

/**
 * Calls `onChange` when the user changes the text size in the phone's settings while the app is open, and once at the
 * beginning. The browser has no event for this. Returns a function that stops it.
 */
export function watchTextScale(onChange: () => void): () => void {
  const probe = document.createElement('div')
  probe.style.cssText = 'position: fixed; width: 1rem; visibility: hidden'
  document.body.append(probe)
  const observer = new ResizeObserver(onChange)
  observer.observe(probe)
  return () => {
    observer.disconnect()
    probe.remove()
  }
}
