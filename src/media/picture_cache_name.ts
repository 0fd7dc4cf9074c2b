/** Of the browser's cache that holds the pictures; the page fills it, and the ledger's worker counts them. */
export const pictureCacheName = 'pictures'
