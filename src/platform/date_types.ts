let loading: Promise<unknown> | undefined

/**
 * Newer browsers know the date types themselves; only the others load them. Ends when they are there; one that failed is
 * tried again by the next who needs them.
 */
export async function loadDateTypes(): Promise<void> {
  if ('Temporal' in globalThis) return
  loading ??= import('temporal-polyfill/global').catch(error => {
    loading = undefined
    throw error
  })
  await loading
}
