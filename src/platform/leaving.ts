const goingTakesMs = 10_000
let askedAtMs = Number.NEGATIVE_INFINITY

// Tests of what lies around have no window.
globalThis.addEventListener?.('beforeunload', () => {
  askedAtMs = performance.now()
})

/**
 * Whether the page is probably being closed or loaded anew. Firefox ends all requests before it says so: what fails now
 * tells nothing of line or cloud.
 */
export const isPageLeaving = (): boolean => performance.now() - askedAtMs < goingTakesMs
