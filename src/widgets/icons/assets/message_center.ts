export {
  BellOff as Empty,
  ChevronRight as ArrowIcon,
  CircleExclamationPoint as Error,
  CircleUserRound as AccountIcon,
  MailOpen as ReadMessage,
  Megaphone as MarketingIcon,
  Settings as SystemIcon,
} from 'lucide-react'

export { TrailCamera as CameraIcon } from '../drawn_device_icons'
