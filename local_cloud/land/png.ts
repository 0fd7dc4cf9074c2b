import { promisify } from 'node:util'
import { crc32, deflate } from 'node:zlib'

const compress = promisify(deflate)

/** Encodes pixels of four bytes each (RGBA) as a PNG file. */
export async function toPng(pixels: Uint8Array, width: number, height: number): Promise<Buffer> {
  const rows = Buffer.alloc(height * (width * 4 + 1))
  for (let row = 0; row < height; row += 1) {
    // Stores each pixel as the difference to the one on its left, which compresses best.
    const start = row * (width * 4 + 1)
    rows[start] = 1
    for (let at = 0; at < width * 4; at += 1) {
      const left = at < 4 ? 0 : (pixels[row * width * 4 + at - 4] ?? 0)
      rows[start + 1 + at] = (pixels[row * width * 4 + at] ?? 0) - left
    }
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  header.set([8, 6, 0, 0, 0], 8)
  const signature = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10])
  const data = await compress(rows, { level: 3 })
  return Buffer.concat([signature, chunk('IHDR', header), chunk('IDAT', data), chunk('IEND', Buffer.alloc(0))])
}

function chunk(name: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(name), data])
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(data.length)
  check.writeUInt32BE(crc32(body))
  return Buffer.concat([length, body, check])
}
