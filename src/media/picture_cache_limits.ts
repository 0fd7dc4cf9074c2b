/** Name of the browser cache for images. The page fills it, and a worker decides which images to delete. */
export const pictureCacheName = 'pictures'

/** Images beyond either limit are deleted, least recently used first. */
export const maxCachedPictures = 5000
export const maxPictureAgeMs = 7 * 24 * 60 * 60_000
