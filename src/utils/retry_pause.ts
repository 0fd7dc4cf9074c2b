interface RetryPauseOptions {
  readonly firstMs: number
  readonly longestMs: number
  /** The factor by which the pause grows after each failure. */
  readonly growth?: number
}

/**
 * Returns the pause before the next retry. It grows with the number of failures. A random part keeps all phones from
 * retrying at the same moment, for example after an outage of the server.
 */
export function getRetryPauseMs(failures: number, { firstMs, longestMs, growth = 2 }: RetryPauseOptions): number {
  return Math.min(longestMs, firstMs * growth ** failures) * (0.75 + Math.random() / 2)
}
