export {
  CircleExclamationPoint as ErrorExclamation,
  SlidersHorizontal as CalibrationIcon,
} from 'lucide-react'

export { Hopper5 as EmptyFeeder } from '../drawn_device_icons'
