export { Image as Standard, Palette as Colorized, Sparkles as Enhanced } from 'lucide-react'

export { Antler as BuckScoreBadge } from '../animal_icons'

export { Degrees180, Degrees360 } from '../media_and_sky_icons'
