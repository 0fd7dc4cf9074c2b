const largestNormalScale = 1.01

/**
 * Keeps two fingers from enlarging the whole app on iPhones. There, the `touch-action` of the page doesn't apply to what
 * is inside a scrolling element.
 */
export function preventPageZoom(): void {
  // Computers send the same event for trackpads, which can shrink the page again everywhere.
  if (navigator.maxTouchPoints === 0) return
  document.addEventListener('gesturestart', event => {
    // iPhones enlarge the page by themselves when the user taps a field with small text. Then two fingers must be able to
    // shrink it again.
    const isEnlarged = (window.visualViewport?.scale ?? 1) > largestNormalScale
    if (!isEnlarged) event.preventDefault()
  })
}
