export {
  ChevronRight as ArrowIcon,
  CircleUserRound as AccountIcon,
  MailOpen as ReadMessage,
  Megaphone as MarketingIcon,
  Settings as SystemIcon,
} from 'lucide-react'

export { TrailCamera as CameraIcon } from '../device_icons'
