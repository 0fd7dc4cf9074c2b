import { Fragment, useId } from 'react'
import type { ChartLineSvgPaths } from './chart_geometry'
import styles from './shaded_chart_lines.module.css'

interface DrawnLine extends ChartLineSvgPaths {
  readonly color: string
}

/**
 * Draws lines, and fills the area below each line with a translucent gradient in the line's color. The last line is
 * on top.
 */
export function ShadedChartLines({ lines }: { readonly lines: readonly DrawnLine[] }) {
  const id = useId()
  return (
    <svg className={styles.lines} viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden="true">
      {lines.map(({ color, line, area }, at) => (
        <Fragment key={color}>
          <linearGradient id={`${id}${at}`} gradientUnits="userSpaceOnUse" x1="0" y1="100" x2="0" y2="0">
            <stop offset="0.33" stopColor={color} stopOpacity="0.05" />
            <stop offset="0.86" stopColor={color} stopOpacity="0.4" />
          </linearGradient>
          <path d={area} fill={`url(#${id}${at})`} />
          <path className={styles.line} d={line} stroke={color} />
        </Fragment>
      ))}
    </svg>
  )
}
