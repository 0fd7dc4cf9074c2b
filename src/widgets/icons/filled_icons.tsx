import { Heart } from 'lucide-react'
import type { IconShape } from './icon'

// For assets that are filled because they say "on".

/* @__NO_SIDE_EFFECTS__ */
function filled(Shape: IconShape): IconShape {
  return props => <Shape {...props} fill="currentColor" />
}

export const FilledHeart = filled(Heart)
