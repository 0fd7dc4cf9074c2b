const goingTakesMs = 10_000
let askedAtMs = Number.NEGATIVE_INFINITY

// Some unit tests run without a browser window, where `addEventListener` doesn't exist.
globalThis.addEventListener?.('beforeunload', () => {
  askedAtMs = performance.now()
})

/**
 * Whether the page is probably being closed or reloaded. Firefox aborts all requests at that time, so a failed request
 * doesn't mean that the connection or the server has a problem.
 */
export const isPageLeaving = (): boolean => performance.now() - askedAtMs < goingTakesMs
