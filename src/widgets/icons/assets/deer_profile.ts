export {
  Images as MediaIcon,
  Smartphone as PhoneGallery,
  Trash as RemoveProfile,
} from 'lucide-react'

export {
  Buck as DeerAvatarIcon,
  Buck as DeerIcon,
} from '../drawn_animal_icons'
