import { Heart } from 'lucide-react'
import type { IconComponent } from './icon'

// Filled icons, for things that are on.

/* @__NO_SIDE_EFFECTS__ */
function filled(Shape: IconComponent): IconComponent {
  return props => <Shape {...props} fill="currentColor" />
}

export const FilledHeart = filled(Heart)
