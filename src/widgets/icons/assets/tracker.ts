export {
  CalendarDays as CalendarDay,
  ChartColumn as Tracker,
  ChartNoAxesCombined as OverviewIcon,
  Clock as Time,
  Compass,
  Moon,
  Moon as MoonPhase,
  Sun,
  Sunrise as SunPhase,
  Sunrise,
  Thermometer as Temperature,
  Wind,
} from 'lucide-react'

export {
  FirstQuarter,
  FullMoon,
  LastQuarter as ThirdQuarter,
  NewMoon,
  WaningCrescent,
  WaningGibbous,
  WaxingCrescent,
  WaxingGibbous,
} from '../drawn_icons'

export { Moonrise } from '../drawn_sign_icons'
