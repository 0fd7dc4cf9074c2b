import type { LucideIcon } from 'lucide-react'

/** One drawing of the app's icon set: `import { House } from 'lucide-react'`. */
export type IconShape = LucideIcon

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
