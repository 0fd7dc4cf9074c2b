/// <reference lib="webworker" />
import { encodeGif } from './encode_gif'

export interface GifWorkerResponse {
  readonly gif?: Blob
  readonly error?: string
}

addEventListener('message', ({ data }: MessageEvent<readonly Blob[]>) => {
  const answer = (message: GifWorkerResponse) => postMessage(message)
  encodeGif(data, new OffscreenCanvas(0, 0)).then(
    gif => answer({ gif }),
    error => answer({ error: String(error) }),
  )
})
