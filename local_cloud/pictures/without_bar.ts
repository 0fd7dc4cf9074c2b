/** Height of the information bar, as a fraction of the photo's height. */
export const barShare = 0.05

const startOfFrame = 0xffc0

/**
 * Removes the information bar at the bottom of a camera's photo. For this, it's enough to reduce the height in the
 * JPEG's header: the rows of pixels below this height are then ignored.
 */
export function withoutBar(jpeg: Buffer): Buffer {
  const copy = Buffer.from(jpeg)
  let at = 2
  while (copy.readUInt16BE(at) !== startOfFrame) at += 2 + copy.readUInt16BE(at + 2)
  const height = copy.readUInt16BE(at + 5)
  copy.writeUInt16BE(height - Math.ceil(height * barShare), at + 5)
  return copy
}
