const maxClosingMs = 10_000
let closingSinceMs = Number.NEGATIVE_INFINITY

// Some unit tests run without a browser window, where `addEventListener` doesn't exist.
globalThis.addEventListener?.('beforeunload', () => {
  closingSinceMs = performance.now()
})

/**
 * Whether the page is probably being closed or reloaded. Firefox aborts all requests then, so a failed request doesn't
 * mean that there is a problem with the connection or the server.
 */
export const isBrowserPageClosing = (): boolean => performance.now() - closingSinceMs < maxClosingMs
