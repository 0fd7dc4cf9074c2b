/** Name of the browser cache for images. The page fills it, and a worker decides which images to delete. */
export const pictureCacheName = 'pictures'

/** If the cache contains more images or older images than this, the least recently used images are deleted. */
export const maxCachedPictures = 5000
export const maxPictureAgeMs = 7 * 24 * 60 * 60_000

/** Name of the lock for the database of used images, which only one window can open at a time. */
export const pictureLedgerLockName = 'picture ledger'
