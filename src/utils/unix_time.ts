/** The cloud writes some times in seconds and some in milliseconds; their size tells them apart. */
export function unixMs(time: number): number {
  return time >= 1e11 ? time : time * 1000
}
