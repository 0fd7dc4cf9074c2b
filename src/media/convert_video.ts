import { AppFailure } from '../kernel/failure'
import { readMotionJpeg } from './motion_jpeg'

/**
 * Converts a video from the format of older cameras, which browsers can't play. Videos in other formats are returned
 * unchanged. They may only have failed to play because of a slow connection, and may play now that they are
 * completely loaded. `onProgress` gets numbers from 0 to 1.
 */
export async function convertToPlayableVideo(
  video: Blob,
  onProgress: (done: number) => void,
  signal: AbortSignal,
): Promise<Blob> {
  const film = readMotionJpeg(new Uint8Array(await video.arrayBuffer()))
  if (!film) return video
  const { convertMotionJpegVideo } = await import('./convert_motion_jpeg').catch(cause => {
    throw new AppFailure('unreachable', 'The converter didn’t come', { cause })
  })
  return convertMotionJpegVideo(film, onProgress, signal)
}
