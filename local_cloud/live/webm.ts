/** A video frame or an audio packet of a WebM file. */
interface Frame {
  readonly atMs: number
  readonly isKey: boolean
  readonly bytes: Buffer
}

/**
 * IDs of elements that contain other elements. The length of such an element can be missing, so the parser can't skip
 * to the element's end. Instead, it reads the inner elements one by one.
 */
const segment = 0x18538067
const cluster = 0x1f43b675
const blockGroup = 0xa0

const clusterTime = 0xe7
const simpleBlock = 0xa3
const block = 0xa1

/** Reads the frames of a file with a single track. */
export function readWebm(file: Buffer): Frame[] {
  const frames: Frame[] = []
  let clusterMs = 0
  for (let at = 0; at < file.length; ) {
    const id = readId(file, at)
    const size = readSize(file, id.end)
    const isContainer = id.value === segment || id.value === cluster || id.value === blockGroup
    const end = isContainer ? size.end : size.end + size.value
    const content = file.subarray(size.end, end)
    if (id.value === clusterTime) clusterMs = content.readUIntBE(0, content.length)
    if (id.value === simpleBlock || id.value === block) {
      // The header of a block has one byte for the track, two for the time, and one for flags.
      const isKey = (content.readUInt8(3) & 0x80) !== 0
      frames.push({ atMs: clusterMs + content.readInt16BE(1), isKey, bytes: content.subarray(4) })
    }
    at = end
  }
  return frames
}

interface ReadNumber {
  readonly value: number
  readonly end: number
}

function readId(file: Buffer, at: number): ReadNumber {
  const length = Math.clz32(file.readUInt8(at)) - 23
  return { value: file.readUIntBE(at, length), end: at + length }
}

function readSize(file: Buffer, at: number): ReadNumber {
  const first = file.readUInt8(at)
  const length = Math.clz32(first) - 23
  let value = first & (0xff >> length)
  for (let index = 1; index < length; index++) value = value * 256 + file.readUInt8(at + index)
  return { value, end: at + length }
}
