import type { SightingTime } from '../../models/deer/sighting_time'
import { shortMonthName } from '../../utils/date_formats'

/** "Mar 5, 2024" */
export const formatDeerProfileDate = ({ wall }: SightingTime): string =>
  `${shortMonthName(wall)} ${wall.day}, ${wall.year}`
