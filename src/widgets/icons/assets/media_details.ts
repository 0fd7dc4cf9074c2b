export {
  CalendarDays as Calendar,
  ChartPie as Zone,
  EllipsisVertical as VerticalDots,
  Eye as TagsShow,
  EyeOff as TagsHide,
  Gauge as Pressure,
  Heart as FavoriteLine,
  LoaderCircle as BuckScoreLoading,
  RefreshCw as BuckScoreRefresh,
  Share2 as ShareDots,
  Target,
  Thermometer,
  Trash as Delete,
  Wind,
} from 'lucide-react'

export { FilledHeart as FavoriteFilled } from '../filled_icons'
