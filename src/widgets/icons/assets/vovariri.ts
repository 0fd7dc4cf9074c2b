export { Droplet as Drop } from 'lucide-react'

export { BuckIcon as VovaririLogo } from '../animal_and_tree_stand_icons'
