import type { SightingDateTime } from '../../models/deer/sighting_date_time'
import { getShortMonthName } from '../../utils/date_formats'
import { makeSpacesNonBreaking } from '../../utils/text'

/** "Mar 5, 2024" */
export const formatDeerProfileDate = ({ wall }: SightingDateTime): string =>
  makeSpacesNonBreaking(`${getShortMonthName(wall)} ${wall.day}, ${wall.year}`)
