/** Of the browser's cache that holds the pictures; the page fills it, and the ledger's worker counts them. */
export const pictureCacheName = 'pictures'

/** What goes beyond either of them is deleted, the pictures that nobody has looked at for longest first. */
export const mostPictures = 5000
export const keepPictureMs = 7 * 24 * 60 * 60_000
