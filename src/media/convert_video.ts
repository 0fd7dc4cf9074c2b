import type { FFmpeg } from '@ffmpeg/ffmpeg'
import { AppFailure } from '../kernel/failure'

/** What a browser surely plays, the better one first. */
const targets = [
  {
    type: 'video/mp4; codecs="avc1.42E01E, mp4a.40.2"',
    file: 'out.mp4',
    codecs: ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '21', '-c:a', 'aac', '-movflags', '+faststart'],
  },
  {
    type: 'video/webm; codecs="vp8, vorbis"',
    file: 'out.webm',
    codecs: ['-c:v', 'libvpx', '-deadline', 'realtime', '-cpu-used', '8', '-b:v', '3M', '-c:a', 'libvorbis'],
  },
] as const

/** Less than this is no video, whatever the converter says. */
const leastBytes = 500

/**
 * Makes a video that the browser plays of one that it doesn't. The converter is large and comes when it is first needed;
 * `onProgress` tells how far the work is, from 0 to 1.
 */
export async function convertVideo(
  video: Blob,
  onProgress: (done: number) => void,
  signal: AbortSignal,
): Promise<Blob> {
  const player = document.createElement('video')
  const target = targets.find(({ type }) => player.canPlayType(type) !== '') ?? targets[1]
  const ffmpeg = await loadConverter(signal)
  try {
    ffmpeg.on('progress', ({ progress }) => onProgress(Math.min(Math.max(progress, 0), 1)))
    await ffmpeg.writeFile('in', new Uint8Array(await video.arrayBuffer()), { signal })
    // Browsers want whole pairs of pixels, and colours in the usual way.
    const args = ['-i', 'in', ...target.codecs, '-vf', 'scale=trunc(iw/2)*2:trunc(ih/2)*2', '-pix_fmt', 'yuv420p']
    const code = await ffmpeg.exec([...args, '-y', target.file], -1, { signal })
    const made = code === 0 ? await ffmpeg.readFile(target.file, undefined, { signal }) : undefined
    if (!(made instanceof Uint8Array) || made.length < leastBytes) {
      throw new AppFailure('unexpected', `The converter ended with ${code}`)
    }
    return new Blob([new Uint8Array(made)], { type: target.type.split(';')[0] ?? '' })
  } finally {
    ffmpeg.terminate()
  }
}

async function loadConverter(signal: AbortSignal): Promise<FFmpeg> {
  const [{ FFmpeg }, { default: coreURL }, { default: wasmURL }] = await Promise.all([
    import('@ffmpeg/ffmpeg'),
    import('@ffmpeg/core?url'),
    import('@ffmpeg/core/wasm?url'),
  ])
  const absolute = (url: string) => new URL(url, location.href).href
  const ffmpeg = new FFmpeg()
  signal.addEventListener('abort', () => ffmpeg.terminate())
  await ffmpeg.load({ coreURL: absolute(coreURL), wasmURL: absolute(wasmURL) }, { signal })
  return ffmpeg
}

const types: Readonly<Record<string, string>> = {
  avi: 'video/x-msvideo',
  mkv: 'video/x-matroska',
  mov: 'video/quicktime',
  mp4: 'video/mp4',
  webm: 'video/webm',
}

/** Whether the browser knows this kind of file at all. What is in it shows only when it is played. */
export function isKnownKind(url: string): boolean {
  const extension = url.split('?')[0]?.split('.').at(-1)?.toLowerCase() ?? ''
  const type = types[extension]
  return type === undefined || document.createElement('video').canPlayType(type) !== ''
}
