import { ArrowDown, ArrowUp, Equal, type LucideIcon, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { windDirectionFromDegrees, windDirectionValues } from '../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../models/gallery/wind_direction_texts'
import { Icon } from '../icons/icon'
import { chartTexts } from './chart_texts'
import styles from './wind_and_pressure_icons.module.css'

type Trend = 'rising' | 'steady' | 'falling'

const trendIcons: Readonly<Record<Trend, LucideIcon>> = { rising: ArrowUp, steady: Equal, falling: ArrowDown }

/** Arrows with the wind direction in periods of equal length, above a chart of the wind speed. */
export function WindDirectionArrows({
  title,
  degrees,
}: {
  readonly title: string
  readonly degrees: readonly (number | undefined)[]
}) {
  return (
    <MarkRow
      title={title}
      marks={degrees.map(from => {
        if (from === undefined) return unknownMark
        const direction = windDirectionFromDegrees(from)
        // A wind direction says where the wind comes from. The arrow points where it blows to.
        const turn = windDirectionValues.indexOf(direction) * 22.5
        return { name: compassDirectionTexts[direction].long, drawing: <Icon of={ArrowDown} size={20} />, turn }
      })}
    />
  )
}

/**
 * A row of icons above a chart of the air pressure. Each icon stands for a period of the same length, and shows
 * whether the pressure was rising, steady or falling.
 */
export function PressureTrendIcons({
  title,
  trends,
}: {
  readonly title: string
  readonly trends: readonly (Trend | undefined)[]
}) {
  return (
    <MarkRow
      title={title}
      marks={trends.map(trend =>
        trend ? { name: chartTexts[trend], drawing: <Icon of={trendIcons[trend]} size={20} />, turn: 0 } : unknownMark,
      )}
    />
  )
}

interface Mark {
  readonly name: string
  readonly drawing: ReactNode
  readonly turn: number
}

const unknownMark: Mark = { name: chartTexts.unknown, drawing: <Icon of={X} size={12} />, turn: 0 }

/** Shows a row of marks. Hides unknown marks at the end, because they stand for future hours. */
function MarkRow({ title, marks }: { readonly title: string; readonly marks: readonly Mark[] }) {
  const end = marks.findLastIndex(mark => mark !== unknownMark) + 1
  const names = marks.slice(0, end).map(({ name }) => name)
  return (
    <div className={styles.row} role="img" aria-label={`${title}: ${names.join(', ')}`}>
      {marks.map(({ drawing, turn }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: each mark belongs to its period
        <span key={at} style={{ rotate: `${turn}deg` }}>
          {at < end && drawing}
        </span>
      ))}
    </div>
  )
}
