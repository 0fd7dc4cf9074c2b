import { arc } from 'd3-shape'
import { useId } from 'react'
import { type WindDirection, windDirectionValues } from '../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../models/gallery/wind_direction_texts'
import { chartColors } from './chart_colors'
import { mixColors } from './chart_geometry'
import { ScreenReaderChartTable } from './chart_table'
import { chartTexts } from './chart_texts'
import styles from './direction_frequency_chart.module.css'

interface DirectionFrequencyChartProps {
  readonly title: string
  /** How often each direction was measured. */
  readonly counts: Readonly<Partial<Record<WindDirection, number>>>
  readonly colors?: { readonly low: string; readonly high: string }
}

const radius = 100
const sector = (2 * Math.PI) / windDirectionValues.length
const rings = [25, 50, 75, 100]
const defaultColors = { low: chartColors.main, high: chartColors.second }

/**
 * Shows how often each direction occurred: where the wind came from, or where animals went. The more frequent a
 * direction, the longer its slice.
 */
export function DirectionFrequencyChart({ title, counts, colors = defaultColors }: DirectionFrequencyChartProps) {
  const id = useId()
  const highestCount = Math.max(1, ...Object.values(counts))
  const slice = arc<{ share: number; at: number }>()
    .innerRadius(0)
    .outerRadius(({ share }) => radius * share)
    .startAngle(({ at }) => (at - 0.5) * sector)
    .endAngle(({ at }) => (at + 0.5) * sector)
    .digits(2)
  return (
    <figure className={styles.rose}>
      <svg viewBox="-134 -134 268 268" aria-hidden="true">
        {windDirectionValues.map((direction, at) => {
          const share = (counts[direction] ?? 0) / highestCount
          const color = mixColors(colors.low, colors.high, share)
          return (
            share > 0 && (
              <g key={direction}>
                <radialGradient id={`${id}${at}`} gradientUnits="userSpaceOnUse" cx="0" cy="0" r={radius}>
                  <stop stopColor={color} stopOpacity="0.2" />
                  <stop offset={0.75 * share} stopColor={color} />
                </radialGradient>
                <path d={slice({ share, at }) ?? ''} fill={`url(#${id}${at})`} />
              </g>
            )
          )
        })}
        <g className={styles.grid}>
          {rings.map(ring => (
            <circle key={ring} r={ring} />
          ))}
          {windDirectionValues.map((direction, at) => (
            <path key={direction} d={`M0,0V-${radius}`} transform={`rotate(${(at + 0.5) * 22.5})`} />
          ))}
        </g>
        {windDirectionValues.map((direction, at) => {
          const angle = at * sector
          const isMain = at % 2 === 0
          return (
            isMain && (
              <text key={direction} x={Math.sin(angle) * 118} y={-Math.cos(angle) * 118}>
                {compassDirectionTexts[direction].short}
              </text>
            )
          )
        })}
      </svg>
      <ScreenReaderChartTable
        title={title}
        pointsHeader={chartTexts.direction}
        points={windDirectionValues.map(direction => ({ label: '', title: compassDirectionTexts[direction].long }))}
        readingsAt={at => [
          {
            name: chartTexts.amount,
            text: String(counts[windDirectionValues[at] ?? 'north'] ?? 0),
            color: colors.low,
            y: undefined,
          },
        ]}
      />
    </figure>
  )
}
