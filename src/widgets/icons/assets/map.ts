export {
  CalendarClock as Picker,
  ChevronDown,
  Compass as BigCompassScale,
  Compass as LocationCompassIcon,
  Equal,
  Flame as Fire,
  Locate as LocationDisabledIcon,
  LocateFixed as LocationEnabledIcon,
  MountainSnow as Contour,
  Navigation as CameraDirection,
  Radar,
  Ruler as RulerIcon,
  Ruler as RulerSelectedIcon,
  Snowflake as Snow,
  Thermometer as Temperature,
  Triangle as BigCompassArrow,
  X as Cross,
} from 'lucide-react'

export { DryGround as Drought } from '../drawn_sign_icons'
