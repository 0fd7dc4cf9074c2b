export {
  ArrowUp as IconUp,
  MapPin as MapIcon,
  Navigation as Direction,
} from 'lucide-react'
