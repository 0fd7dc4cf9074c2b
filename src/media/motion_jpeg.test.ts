/*
 * Assembles small AVI files in memory and compares what the parser reads with the values put in.
 * The helpers build on one another, from little-endian numbers through chunks and nested lists up
 * to a whole file with one video and one sound stream.
 */
import { expect, it } from 'vitest'
import { parseMotionJpegVideo } from './motion_jpeg'

const text = (value: string) => [...value].map(letter => letter.charCodeAt(0))
const u16 = (value: number) => [value & 255, value >> 8]
const u32 = (value: number) => [...u16(value & 65_535), ...u16(value >>> 16)]
/**
 * The stated size leaves out the padding byte after odd content: the three bytes of `jpeg` are
 * stated as 3 but take up 4.
 */
const chunk = (name: string, content: number[], size = content.length) => [
  ...text(name),
  ...u32(size),
  ...content,
  ...(content.length % 2 ? [0] : []),
]
const list = (name: string, kind: string, ...chunks: number[][]) => chunk(name, [...text(kind), ...chunks.flat()])

/**
 * The parser ignores headers under 28 bytes and reads the scale at offset 20 and the rate at 24,
 * hence the 16 zeros after the four letters.
 */
const header = (kind: string, scale: number, rate: number) =>
  chunk('strh', [...text(kind), ...Array(16).fill(0), ...u32(scale), ...u32(rate)])
const pictures = list('LIST', 'strl', header('vids', 1001, 15_015), chunk('strf', [40, 640, -360].flatMap(u32)))
const sound = (tag: number) =>
  list(
    'LIST',
    'strl',
    header('auds', 1, 8000),
    chunk('strf', [...u16(tag), ...u16(1), ...u32(8000), ...u32(16_000), ...u16(2), ...u16(16)]),
  )
const jpeg = [0xff, 0xd8, 7]

function createVideo(tag: number, ...parts: number[][]): Uint8Array<ArrayBuffer> {
  const streams = list('LIST', 'hdrl', chunk('avih', Array(56).fill(0)), pictures, sound(tag))
  return new Uint8Array(list('RIFF', 'AVI ', streams, list('LIST', 'movi', ...parts)))
}

it('reads the images and the sound of a video, even if the file is incomplete', () => {
  const whole = [
    chunk('00dc', jpeg),
    chunk('01wb', [1, 2]),
    chunk('00dc', []),
    list('LIST', 'rec ', chunk('00dc', jpeg)),
  ]
  // The last chunk states 5000 bytes but holds 2, so the parser cuts it at the end of the file and
  // still returns a picture of length 2.
  const read = parseMotionJpegVideo(createVideo(1, ...whole, chunk('00dc', [0xff, 0xd8], 5000)))
  expect(read).toMatchObject({ width: 640, height: 360, picturesPerSecond: 15 })
  expect(read?.sound).toMatchObject({ channels: 1, samplesPerSecond: 8000, format: 's16' })
  expect(read?.parts.map(part => ('sound' in part ? 'sound' : part.picture.length))).toEqual([3, 'sound', 0, 3, 2])
})

it('omits sound in an unknown format, and rejects other files', () => {
  const compressed = 17
  // Only tag 1 is accepted as sound. With 17 no sound stream is remembered, so the `01wb` chunk
  // matches nothing and is left out.
  const read = parseMotionJpegVideo(createVideo(compressed, chunk('00dc', jpeg), chunk('01wb', [1, 2])))
  expect([read?.sound, read?.parts.length]).toEqual([undefined, 1])
  expect(parseMotionJpegVideo(createVideo(1, chunk('00dc', text('H264'))))).toBeUndefined()
  expect(parseMotionJpegVideo(new Uint8Array(text('....ftypmp42....')))).toBeUndefined()
})
