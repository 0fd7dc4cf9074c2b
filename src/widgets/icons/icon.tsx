import type { LucideProps } from 'lucide-react'
import type { ComponentType } from 'react'

/**
 * An icon of the app's icon set, such as `import { Camera } from 'lucide-react'`. If you only know the file name of an
 * icon, look in `assets/`: `map/ruler_icon.svg` is `RulerIcon` in `assets/map.ts`. Pages only load the icons that they
 * import.
 */
export type IconComponent = ComponentType<LucideProps>

/** Otherwise, large icons would look bold beside thin titles. */
const maxLineWidthPx = 3

interface IconProps {
  readonly of: IconComponent
  readonly size?: number
  /** Whether the shape is filled instead of outlined, such as the heart of a favorite. */
  readonly isFilled?: boolean
  readonly className?: string | undefined
  readonly 'data-testid'?: string | undefined
}

/** Icon in the color of the surrounding text. Screen readers ignore it, so the control around it needs a label. */
export function Icon({ of: Shape, size = 24, isFilled = false, ...rest }: IconProps) {
  const lineWidth = Math.min(2, (maxLineWidthPx * 24) / size)
  return (
    <Shape size={size} strokeWidth={lineWidth} fill={isFilled ? 'currentColor' : 'none'} aria-hidden="true" {...rest} />
  )
}
