import { AppFailure } from '../kernel/failure'
import { readMotionJpeg } from './motion_jpeg'

/**
 * Makes a video that the browser plays of one that it doesn't, where that can be done. All others are given back: what
 * broke off on a weak line plays once all of it is there. `onProgress` tells how far the work is, from 0 to 1.
 */
export async function convertVideo(
  video: Blob,
  onProgress: (done: number) => void,
  signal: AbortSignal,
): Promise<Blob> {
  const film = readMotionJpeg(new Uint8Array(await video.arrayBuffer()))
  if (!film) return video
  const { encodeFilm } = await import('./encode_film').catch(cause => {
    throw new AppFailure('unreachable', 'The converter didn’t come', { cause })
  })
  return encodeFilm(film, onProgress, signal)
}
