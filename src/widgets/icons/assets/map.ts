export {
  Compass as LocationCompassIcon,
  Flame as Fire,
  Locate as LocationDisabledIcon,
  LocateFixed as LocationEnabledIcon,
  MountainSnow as Contour,
  Radar,
  Ruler as RulerIcon,
  Snowflake as Snow,
  Thermometer as Temperature,
} from 'lucide-react'

export { DroughtIcon as Drought } from '../media_and_sky_icons'
