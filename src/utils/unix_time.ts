/** Converts a timestamp to milliseconds. The server sends some in seconds, which are recognized by their size. */
export function convertTimestampToMs(time: number): number {
  return time >= 1e11 ? time : time * 1000
}
