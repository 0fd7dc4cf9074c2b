import { AppFailure } from '../kernel/failure'
import { readMotionJpeg } from './motion_jpeg'

/**
 * Converts a video that browsers can't play. Returns other videos as they are: those may just have been interrupted by a
 * slow connection, and play once they are complete. `onProgress` gets numbers from 0 to 1.
 */
export async function convertVideo(
  video: Blob,
  onProgress: (done: number) => void,
  signal: AbortSignal,
): Promise<Blob> {
  const film = readMotionJpeg(new Uint8Array(await video.arrayBuffer()))
  if (!film) return video
  const { encodeMotionJpeg } = await import('./encode_motion_jpeg').catch(cause => {
    throw new AppFailure('unreachable', 'The converter didn’t come', { cause })
  })
  return encodeMotionJpeg(film, onProgress, signal)
}
