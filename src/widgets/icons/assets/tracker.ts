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
export { Moonrise } from '../drawn_sign_icons'
export * from './moon_phases'
