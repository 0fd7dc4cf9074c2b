import { Navigation2 } from 'lucide-react'
import { Icon } from '../../../widgets/icons/icon'

interface WindArrowProps {
  /** The degrees that it comes from. */
  readonly from: number | undefined
  /** A calm has no direction, though it comes with one. */
  readonly speed?: number | undefined
  readonly size?: number
}

/** Beside a map that was turned, it's turned along. */
const turned = (from: number) => `calc(${(from + 180) % 360}deg - var(--map-bearing, 0deg))`

/** Points to where the wind blows. */
export function WindArrow({ from, speed, size = 20 }: WindArrowProps) {
  if (from === undefined || speed === 0) return null
  return (
    <span style={{ display: 'inline-grid', verticalAlign: 'middle', rotate: turned(from) }}>
      <Icon of={Navigation2} size={size} isFilled />
    </span>
  )
}
