import { Navigation2 } from 'lucide-react'
import { Icon } from '../icons/icon'

/** Points to where the wind blows. `from` are the degrees that it comes from; a calm has no direction. */
export function WindArrow({ from, size = 20 }: { readonly from: number | undefined; readonly size?: number }) {
  if (from === undefined) return null
  return (
    <span style={{ display: 'inline-grid', verticalAlign: 'middle', rotate: `${(from + 180) % 360}deg` }}>
      <Icon of={Navigation2} size={size} isFilled />
    </span>
  )
}
