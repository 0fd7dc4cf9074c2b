export { Droplet as Drop } from 'lucide-react'

export { Buck as VovaririLogo } from '../drawn_animal_icons'
