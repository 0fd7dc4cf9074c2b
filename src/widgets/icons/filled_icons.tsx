import { Heart } from 'lucide-react'
import type { IconShape } from './icon'

// Filled icons, for things that are on.

/* @__NO_SIDE_EFFECTS__ */
function filled(Shape: IconShape): IconShape {
  return props => <Shape {...props} fill="currentColor" />
}

export const FilledHeart = filled(Heart)
