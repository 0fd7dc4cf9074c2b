import { AppFailure } from '../kernel/failure'
import { parseMotionJpegVideo } from './motion_jpeg'

/**
 * Converts a video from the format of older cameras, which browsers can't play. Returns other videos unchanged.
 * `onProgress` gets numbers from 0 to 1.
 */
export async function convertToPlayableVideo(
  video: Blob,
  onProgress: (done: number) => void,
  signal: AbortSignal,
): Promise<Blob> {
  const parsedVideo = parseMotionJpegVideo(new Uint8Array(await video.arrayBuffer()))
  if (!parsedVideo) return video
  const { convertMotionJpegVideo } = await import('./convert_motion_jpeg').catch(cause => {
    throw new AppFailure('unreachable', 'The converter didn’t come', { cause })
  })
  return convertMotionJpegVideo(parsedVideo, onProgress, signal)
}
