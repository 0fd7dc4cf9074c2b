/// <reference lib="webworker" />
import { encodeGif } from './encode_gif'

export interface GifWorkerResponse {
  readonly gif?: Blob
  readonly error?: string
}

addEventListener('message', ({ data }: MessageEvent<readonly Blob[]>) => {
  const respond = (message: GifWorkerResponse) => postMessage(message)
  encodeGif(data, new OffscreenCanvas(0, 0)).then(
    gif => respond({ gif }),
    error => respond({ error: String(error) }),
  )
})
