import { AppFailure } from '../kernel/failure'
import type { GifWorkerResponse } from './gif.worker'

/** Creates an animated GIF that shows each photo for a second. Uses a worker, since reducing the colors takes long. */
export async function makeGif(frames: readonly Blob[]): Promise<Blob> {
  // iOS versions before 16.4 can't draw in workers, so encode in this thread.
  if (!('OffscreenCanvas' in globalThis)) {
    const { encodeGif } = await import('./encode_gif')
    return encodeGif(frames, document.createElement('canvas'))
  }
  const worker = new Worker(new URL('./gif.worker.ts', import.meta.url), { type: 'module' })
  const made = new Promise<Blob>((resolve, reject) => {
    const fail = (why: string | undefined) => reject(new AppFailure('unexpected', `Cannot create GIF: ${why}`))
    worker.addEventListener('message', ({ data: { gif, error } }: MessageEvent<GifWorkerResponse>) =>
      gif ? resolve(gif) : fail(error),
    )
    worker.addEventListener('error', event => fail(event.message))
    worker.postMessage(frames)
  })
  return made.finally(() => worker.terminate())
}
