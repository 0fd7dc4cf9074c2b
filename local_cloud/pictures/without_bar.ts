/** Height of the information bar, as a fraction of the photo's height. */
export const barShare = 0.05

const startOfFrame = 0xffc0

/** Cuts off the information bar by reducing the height in the JPEG's header. The rest of the data is ignored. */
export function withoutBar(jpeg: Buffer): Buffer {
  const copy = Buffer.from(jpeg)
  let at = 2
  while (copy.readUInt16BE(at) !== startOfFrame) at += 2 + copy.readUInt16BE(at + 2)
  const height = copy.readUInt16BE(at + 5)
  copy.writeUInt16BE(height - Math.ceil(height * barShare), at + 5)
  return copy
}
