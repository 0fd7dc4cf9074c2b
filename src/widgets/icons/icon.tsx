import type { LucideProps } from 'lucide-react'
import type { ComponentType } from 'react'

/**
 * One drawing of the app's icon set: `import { House } from 'lucide-react'`. Who knows only the name of an asset finds it
 * in `assets/`: `gallery/filter_icon.svg` is `FilterIcon` of `assets/gallery.ts`, and a page brings only what it imports.
 */
export type IconShape = ComponentType<LucideProps>

interface IconProps {
  readonly of: IconShape
  readonly size?: number
  /** For what is on, for levels and for play. */
  readonly isFilled?: boolean
  readonly className?: string | undefined
}

/** Takes the colour of the text around it. What it means is said by the control or text that it belongs to. */
export function Icon({ of: Shape, size = 24, isFilled = false, className }: IconProps) {
  return <Shape size={size} fill={isFilled ? 'currentColor' : 'none'} className={className} aria-hidden="true" />
}
