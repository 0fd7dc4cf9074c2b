interface Connection extends EventTarget {
  readonly saveData?: boolean
  readonly effectiveType?: string
}

const connection = () => (globalThis.navigator as { readonly connection?: Connection } | undefined)?.connection

/** Whether the connection is fast enough for large files. True if the browser doesn't provide this information. */
export const isConnectionFast = (): boolean => !connection()?.saveData && (connection()?.effectiveType ?? '4g') === '4g'

/**
 * Resolves when the connection is fast enough for large files. Await this before downloads that aren't urgent, so that
 * they don't slow down the user's own requests.
 */
export async function waitForFastConnection(): Promise<void> {
  while (!isConnectionFast()) {
    await new Promise(resolve => connection()?.addEventListener('change', resolve, { once: true }))
  }
}
