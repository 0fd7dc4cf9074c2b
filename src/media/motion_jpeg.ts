// Parser for the AVI files (Motion JPEG) of older cameras, which consist of JPEG images and sound. Browsers can't play
// them.
// https://learn.microsoft.com/windows/win32/directshow/avi-riff-file-reference

export interface AudioFormat {
  readonly channels: number
  readonly samplesPerSecond: number
  readonly format: 'u8' | 's16'
}

/** A part of the video file: an image or a piece of sound. */
type VideoPart = { readonly picture: Uint8Array<ArrayBuffer> } | { readonly sound: Uint8Array<ArrayBuffer> }

export interface ParsedMotionJpegVideo {
  readonly width: number
  readonly height: number
  readonly picturesPerSecond: number
  /** Undefined if the video has no sound, or if the sound's format isn't supported. */
  readonly sound: AudioFormat | undefined
  readonly parts: readonly VideoPart[]
}

interface Chunk {
  readonly name: string
  readonly at: number
  readonly end: number
}

const lists = ['RIFF', 'LIST']

/** Iterates over all chunks, also nested ones. If the camera's battery died, the stated sizes may be too large. */
function* chunksOf(file: DataView): Generator<Chunk> {
  const nameAt = (at: number) => String.fromCharCode(...new Uint8Array(file.buffer, file.byteOffset + at, 4))
  let at = 0
  while (at + 8 <= file.byteLength) {
    const name = nameAt(at)
    const size = file.getUint32(at + 4, true)
    // Skip only the list's header, so that the chunks in the list are read next.
    if (lists.includes(name)) {
      at += 12
      continue
    }
    const end = Math.min(at + 8 + size, file.byteLength)
    yield { name, at: at + 8, end }
    at = end + (size % 2)
  }
}

/** Parses an AVI file with Motion JPEG video. Undefined for other files. */
export function parseMotionJpegVideo(bytes: Uint8Array<ArrayBuffer>): ParsedMotionJpegVideo | undefined {
  const file = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (file.byteLength < 12 || file.getUint32(0) !== riff || file.getUint32(8) !== avi) return undefined
  let stream = -1
  let kind = 0
  let pictures: { number: number; perSecond: number; width: number; height: number } | undefined
  let sound: (AudioFormat & { number: number }) | undefined
  const parts: VideoPart[] = []
  for (const { name, at, end } of chunksOf(file)) {
    if (name === 'strh' && end - at >= 28) {
      stream++
      kind = file.getUint32(at)
      const perSecond = file.getUint32(at + 24, true) / (file.getUint32(at + 20, true) || 1)
      if (kind === vids && !pictures) pictures = { number: stream, perSecond, width: 0, height: 0 }
    } else if (name === 'strf' && kind === vids && pictures?.number === stream) {
      // The height is negative if the rows are stored from top to bottom.
      pictures.width = file.getInt32(at + 4, true)
      pictures.height = Math.abs(file.getInt32(at + 8, true))
    } else if (name === 'strf' && kind === auds && !sound) {
      sound = soundOf(file, at, stream)
    } else if (/^\d\d(dc|db)$/.test(name) && Number(name.slice(0, 2)) === pictures?.number) {
      parts.push({ picture: bytes.subarray(at, end) })
    } else if (/^\d\dwb$/.test(name) && Number(name.slice(0, 2)) === sound?.number) {
      parts.push({ sound: bytes.subarray(at, end) })
    }
  }
  const first = parts.find(part => 'picture' in part && part.picture.length > 0)
  if (!pictures || !first || !('picture' in first) || first.picture[0] !== 0xff || first.picture[1] !== 0xd8) {
    return undefined
  }
  const { width, height, perSecond } = pictures
  return { width, height, picturesPerSecond: perSecond || 10, sound, parts }
}

const [riff, avi, vids, auds] = ['RIFF', 'AVI ', 'vids', 'auds'].map(name =>
  [...name].reduce((sum, letter) => sum * 256 + letter.charCodeAt(0), 0),
)

/**
 * Parses the format of the sound. Undefined if the sound is compressed, which isn't supported: then the video is
 * silent.
 */
function soundOf(file: DataView, at: number, number: number): (AudioFormat & { number: number }) | undefined {
  const uncompressed = 1
  const bits = file.getUint16(at + 14, true)
  if (file.getUint16(at, true) !== uncompressed || (bits !== 8 && bits !== 16)) return undefined
  return {
    number,
    channels: file.getUint16(at + 2, true),
    samplesPerSecond: file.getUint32(at + 4, true),
    format: bits === 8 ? 'u8' : 's16',
  }
}
