export {
  ChevronRight as ArrowIcon,
  CircleUserRound as AccountIcon,
  MailOpen as ReadMessage,
  Megaphone as MarketingIcon,
  Settings as SystemIcon,
} from 'lucide-react'

export { TrailCameraIcon as CameraIcon } from '../device_icons'
