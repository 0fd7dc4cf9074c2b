import { Heart } from 'lucide-react'
import type { IconComponent } from './icon'

// Filled icons, which show that something is selected.

/* @__NO_SIDE_EFFECTS__ */
function filled(Shape: IconComponent): IconComponent {
  return props => <Shape {...props} fill="currentColor" />
}

export const FilledHeart = filled(Heart)
