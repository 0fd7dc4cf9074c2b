/** How much of a picture's height its information bar takes. */
export const barShare = 0.05

const startOfFrame = 0xffc0

/** The same picture without the bar at its foot: of a JPEG only as many lines are shown as its header tells. */
export function withoutBar(jpeg: Buffer): Buffer {
  const copy = Buffer.from(jpeg)
  let at = 2
  while (copy.readUInt16BE(at) !== startOfFrame) at += 2 + copy.readUInt16BE(at + 2)
  const height = copy.readUInt16BE(at + 5)
  copy.writeUInt16BE(height - Math.ceil(height * barShare), at + 5)
  return copy
}
