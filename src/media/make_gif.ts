import { AppFailure } from '../kernel/failure'
import type { GifAnswer } from './gif.worker'

/** Puts photos one after the other into a moving picture, a second each. Counting its colours would hold up the screen. */
export async function makeGif(frames: readonly Blob[]): Promise<Blob> {
  // Before iOS 16.4 only the page itself can draw.
  if (!('OffscreenCanvas' in globalThis)) {
    const { encodeGif } = await import('./encode_gif')
    return encodeGif(frames, document.createElement('canvas'))
  }
  const worker = new Worker(new URL('./gif.worker.ts', import.meta.url), { type: 'module' })
  const made = new Promise<Blob>((resolve, reject) => {
    const fail = (why: string | undefined) => reject(new AppFailure('unexpected', `Cannot create GIF: ${why}`))
    worker.addEventListener('message', ({ data: { gif, error } }: MessageEvent<GifAnswer>) =>
      gif ? resolve(gif) : fail(error),
    )
    worker.addEventListener('error', event => fail(event.message))
    worker.postMessage(frames)
  })
  return made.finally(() => worker.terminate())
}
