import type { SightingTime } from '../../models/deer/sighting_time'
import { shortMonthName } from '../../utils/date_formats'
import { withNonBreakingSpaces } from '../../utils/text'

/** "Mar 5, 2024" */
export const formatDeerProfileDate = ({ wall }: SightingTime): string =>
  withNonBreakingSpaces(`${shortMonthName(wall)} ${wall.day}, ${wall.year}`)
