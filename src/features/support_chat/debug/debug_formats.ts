import { formatIso8601, fromMillisecondsSinceEpoch } from '../../../utils/camera_time'

/** Shortens an ID to its end, which is where IDs differ. */
export const shortenId = (id: string): string => (id.length > 8 ? `…${id.slice(-8)}` : id)

/** Formats a duration as "1h 30m". */
export function formatShortDuration(ms: number): string {
  const seconds = Math.floor(ms / 1000)
  const parts = [
    [Math.floor(seconds / 3600), 'h'],
    [Math.floor(seconds / 60) % 60, 'm'],
    [seconds % 60, 's'],
  ] as const
  const shown = parts.filter(([count]) => count > 0)
  return shown.length > 0 ? shown.map(part => part.join('')).join(' ') : '0s'
}

/** Formats a time in the phone's time zone as "15:04:05.123". */
export const formatLogTime = (atMs: number): string => formatIso8601(fromMillisecondsSinceEpoch(atMs)).slice(11, 23)
