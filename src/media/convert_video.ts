/** Whether it is useless to let the browser try: none plays these. */
export const isNeverPlayed = (url: string): boolean => /\.avi$/i.test(url.split('?')[0] ?? '')

/**
 * Makes a video that the browser plays of one that it doesn't. `onProgress` tells how far the work is, from 0 to 1. The
 * converter comes when it is first needed.
 */
export async function convertVideo(
  video: Blob,
  onProgress: (done: number) => void,
  signal: AbortSignal,
): Promise<Blob> {
  const { encodeVideo } = await import('./encode_video')
  return encodeVideo(video, onProgress, signal)
}
