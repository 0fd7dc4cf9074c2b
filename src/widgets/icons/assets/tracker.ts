export {
  ChartColumn as Tracker,
  ChartNoAxesCombined as OverviewIcon,
  Clock as Time,
  Compass,
  Moon as MoonPhase,
  Sunrise as SunPhase,
  Thermometer as Temperature,
  Wind,
} from 'lucide-react'
export * from './moon_phases'
