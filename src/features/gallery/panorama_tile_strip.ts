/**
 * Returns the position of a photo in an endless strip, which shows a panorama's photos one after the other. `step` is
 * the position of the current photo. Photos more than two positions before it are moved to the end of the strip.
 */
export function getSlideshowPhotoOffset(index: number, step: number, length: number): number {
  const first = step - 2
  return first + ((((index - first) % length) + length) % length)
}
