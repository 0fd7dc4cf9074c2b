import { Navigation2 } from 'lucide-react'
import { Icon } from '../../../widgets/icons/icon'

interface WindArrowProps {
  /** The direction that the wind comes from, in degrees. */
  readonly from: number | undefined
  /** Wind speed. The arrow is hidden if there is no wind, since the data has a direction even then. */
  readonly speed?: number | undefined
  readonly size?: number
  readonly testId?: string
}

/** Returns the CSS angle of the arrow. On a map that is rotated, the arrow rotates with the map. */
const arrowRotation = (from: number) => `calc(${(from + 180) % 360}deg - var(--map-bearing, 0deg))`

/** Arrow that points to where the wind blows. */
export function WindArrow({ from, speed, size = 20, testId }: WindArrowProps) {
  if (from === undefined || speed === 0) return null
  return (
    <span data-testid={testId} style={{ display: 'inline-grid', verticalAlign: 'middle', rotate: arrowRotation(from) }}>
      <Icon of={Navigation2} size={size} isFilled />
    </span>
  )
}
