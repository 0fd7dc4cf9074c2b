import { AppConfig } from '../../kernel/app_config'
import { fromMillisecondsSinceEpoch, localDateTime } from '../../utils/camera_time'
import { padToTwoDigits, shouldUse12HourClock } from '../../utils/date_formats'

/**
 * Formats the time when a message was sent, in the phone's time zone: "03/05/24 02:07:09 PM", in the EU "05/03/24
 * 14:07:09".
 */
export function formatMessageTime(epochMs: number, twelveHours = shouldUse12HourClock()): string {
  const { year, month, day, hour, minute, second } = localDateTime(fromMillisecondsSinceEpoch(epochMs))
  const date = AppConfig.userRegion === 'us' ? [month, day, year % 100] : [day, month, year % 100]
  const time = [twelveHours ? hour % 12 || 12 : hour, minute, second]
  const half = twelveHours ? ` ${hour < 12 ? 'AM' : 'PM'}` : ''
  return `${date.map(padToTwoDigits).join('/')} ${time.map(padToTwoDigits).join(':')}${half}`
}
