/** If the cache contains more images or older images than this, the least recently used images are deleted. */
export const maxCachedPictures = 5000
export const maxPictureAgeMs = 7 * 24 * 60 * 60_000
