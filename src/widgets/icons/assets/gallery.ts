export { Image as Standard, Palette as Colorized, Sparkles as Enhanced } from 'lucide-react'

export { Antler as BuckScoreBadge } from '../drawn_animal_icons'

export { Degrees180, Degrees360 } from '../drawn_sign_icons'
