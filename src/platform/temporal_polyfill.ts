let loading: Promise<unknown> | undefined

/** Loads the polyfill for `Temporal` if the browser needs it. After a failure, the next call tries again. */
export async function loadTemporalPolyfill(): Promise<void> {
  if ('Temporal' in globalThis) return
  loading ??= import('temporal-polyfill/global').catch(error => {
    loading = undefined
    throw error
  })
  await loading
}
