export {
  Clock,
  Droplet as Drop,
  MapPin as Location,
} from 'lucide-react'

export { Buck as VovaririLogo } from '../drawn_animal_icons'
