import { type CSSProperties, memo, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { MeasurementUnit } from '../../models/display_options'
import { windDirectionFromDegrees } from '../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../models/gallery/wind_direction_texts'
import text from '../../theme/text.module.css'
import { DistanceInchAndMmFormatter, PressureFormatter, TemperatureFormatter, WindFormatter } from '../../utils/units'
import { VovaririLogo } from '../../widgets/icons/assets/vovariri'
import { Icon } from '../../widgets/icons/icon'
import { listenToPointers } from '../../widgets/touch/gestures'
import { formatMeasurementOrDash, formatPercent, formatTemperature } from '../../widgets/weather/weather_formats'
import {
  chartHourColumnWidth,
  chartViewBoxHeight,
  createForecastChartAxis,
  type ForecastChartAxis,
  getChartAreaPath,
  getChartHourCenterX,
  getChartLinePath,
  getChartValueRange,
  getChartYPosition,
} from './chart_lines'
import type { ForecastHour } from './deer_activity_forecast_model'
import { forecastTexts as texts } from './forecast_texts'
import styles from './weather_charts.module.css'

interface WeatherChartsProps {
  readonly hours: readonly ForecastHour[]
  readonly selected: number
  readonly unit: MeasurementUnit
  /** Called with the selected hour while the user drags the charts. */
  readonly onMove: (hour: number) => void
  readonly onTap: () => void
}

const colors = {
  temperature: '#ff5a26',
  averageHigh: '#ef9143',
  wind: '#3c89db',
  pressure: '#4ba75e',
  clouds: '#8f8f95',
  rain: '#58b1d7',
}

const dragThresholdPx = 8
const noticeMs = 2000

/**
 * Charts of the hourly weather. One day fills the width. With more days, the charts scroll under a marker in the
 * middle.
 */
export function WeatherCharts({ hours, selected, unit, onMove, onTap }: WeatherChartsProps) {
  const charts = useRef<HTMLDivElement>(null)
  const [hasNotice, setHasNotice] = useState(false)
  useEffect(() => {
    if (!hasNotice) return
    const timer = setTimeout(() => setHasNotice(false), noticeMs)
    return () => clearTimeout(timer)
  }, [hasNotice])

  const selectedHour = useEffectEvent(() => selected)
  const hourPx = useEffectEvent(
    () => (charts.current?.querySelector('svg')?.getBoundingClientRect().width ?? 0) / hours.length || 1,
  )
  const moveTo = useEffectEvent((hour: number) => onMove(Math.min(Math.max(Math.round(hour), 0), hours.length - 1)))
  const tap = useEffectEvent(() => {
    onTap()
    setHasNotice(true)
  })
  useEffect(() => {
    const surface = charts.current
    if (!surface) return
    let drag: { readonly x: number; readonly from: number; hasMoved: boolean } | undefined
    const handlers = {
      onDown: ({ clientX: x, pointerId }: PointerEvent) => {
        surface.setPointerCapture(pointerId)
        drag = { x, from: selectedHour(), hasMoved: false }
      },
      onMove: ({ clientX }: PointerEvent) => {
        if (!drag) return
        const distance = clientX - drag.x
        if (!drag.hasMoved && Math.abs(distance) < dragThresholdPx) return
        drag.hasMoved = true
        moveTo(drag.from - distance / hourPx())
      },
      onUp: ({ type }: PointerEvent) => {
        if (drag?.hasMoved === false && type === 'pointerup') tap()
        drag = undefined
      },
    }
    return listenToPointers(surface, handlers, () => drag?.hasMoved === true)
  }, [])
  const cssVariables = { '--hour': selected, '--count': hours.length } as CSSProperties
  const hour = hours[selected]
  return (
    <div ref={charts} className={styles.charts} style={cssVariables}>
      {hour && <TemperatureReadings hour={hour} unit={unit} />}
      <TemperatureChart hours={hours} unit={unit} />
      {hour && <PressureReadings hour={hour} unit={unit} />}
      <PressureChart hours={hours} unit={unit} />
      {hasNotice && (
        <p className={`${styles.notice} ${text.bodyMedium}`}>
          <Icon of={VovaririLogo} size={40} />
          {texts.disclosure}
        </p>
      )}
    </div>
  )
}

interface WeatherReadingsProps {
  readonly hour: ForecastHour
  readonly unit: MeasurementUnit
}

function TemperatureReadings({ hour, unit }: WeatherReadingsProps) {
  const { tempF, windMph, windDegrees, averageHighF } = hour
  const from = windDegrees === undefined ? '' : compassDirectionTexts[windDirectionFromDegrees(windDegrees)].short
  return (
    <dl className={`${styles.readings} ${text.bodySmall}`}>
      <Reading color={colors.temperature} name={texts.temperature} value={formatTemperature(tempF, unit)} />
      <Reading
        color={colors.wind}
        name={texts.wind}
        value={[formatMeasurementOrDash(new WindFormatter(unit), windMph), from].filter(Boolean).join(', ')}
      />
      <Reading color={colors.averageHigh} name={texts.averageHigh} value={formatTemperature(averageHighF, unit)} />
    </dl>
  )
}

function PressureReadings({ hour, unit }: WeatherReadingsProps) {
  const { pressureIn, rainIn, snowIn, clouds } = hour
  const length = new DistanceInchAndMmFormatter(unit)
  return (
    <dl className={`${styles.readings} ${text.bodySmall}`}>
      <Reading
        color={colors.pressure}
        name={texts.pressure}
        value={formatMeasurementOrDash(new PressureFormatter(unit, 2), pressureIn)}
      />
      <Reading color={colors.rain} name={texts.rain} value={formatMeasurementOrDash(length, rainIn)} />
      {snowIn ? <Reading color={undefined} name={texts.snow} value={formatMeasurementOrDash(length, snowIn)} /> : null}
      <Reading color={colors.clouds} name={texts.clouds} value={formatPercent(clouds)} />
    </dl>
  )
}

/**
 * Shows a value at the selected hour. Its text has the normal color, which is readable in sunlight; only a dot beside
 * it has the color of the chart's line.
 */
function Reading({ color, name, value }: { readonly color: string | undefined; name: string; value: string }) {
  return (
    <div>
      <dt>
        {color && <i style={{ background: color }} />}
        {name}
      </dt>
      <dd>{value}</dd>
    </div>
  )
}

interface HourlyChartProps {
  readonly hours: readonly ForecastHour[]
  readonly unit: MeasurementUnit
}

const TemperatureChart = memo(function TemperatureChart({ hours, unit }: HourlyChartProps) {
  const degrees = hours.map(({ tempF }) => tempF)
  const winds = hours.map(({ windMph }) => windMph)
  const averageHighs = hours.map(({ averageHighF }) => averageHighF)
  const scale = createForecastChartAxis(
    getChartValueRange([...degrees, ...averageHighs], { low: 0, high: 100 }),
    new TemperatureFormatter(unit),
  )
  const windScale = createForecastChartAxis(getChartValueRange(winds, { low: 0, high: 30 }), new WindFormatter(unit))
  return (
    <Chart
      hours={hours}
      left={{ axis: scale, color: colors.temperature, mark: '°' }}
      right={{ axis: windScale, color: colors.wind }}
    >
      <path d={getChartLinePath(winds, windScale)} stroke={colors.wind} />
      {hours.map(({ time, windMph, windDegrees }, hour) => {
        const isShown = windMph !== undefined && windDegrees !== undefined && hour % 2 === 0
        const transform = `translate(${getChartHourCenterX(hour)} ${getChartYPosition(windScale, windMph ?? 0)}) rotate(${windDegrees})`
        return (
          isShown && <path key={time.epochMs} d="M-3,-3L0,5L3,-3L0,-1.5z" transform={transform} fill={colors.wind} />
        )
      })}
      <path d={getChartLinePath(averageHighs, scale)} stroke={colors.averageHigh} strokeDasharray="3 2" />
      <path d={getChartLinePath(degrees, scale)} stroke={colors.temperature} strokeWidth="2" />
    </Chart>
  )
})

const percent: ForecastChartAxis = {
  low: 0,
  high: 100,
  steps: [0, 50, 100].map(value => ({ value, label: String(value) })),
}

const PressureChart = memo(function PressureChart({ hours, unit }: HourlyChartProps) {
  const pressures = hours.map(({ pressureIn }) => pressureIn)
  const rain = hours.map(({ rainIn }) => rainIn)
  const scale = createForecastChartAxis(getChartValueRange(pressures), new PressureFormatter(unit, 2))
  return (
    <Chart
      hours={hours}
      left={{ axis: scale, color: colors.pressure }}
      right={{ axis: percent, color: colors.clouds, mark: '%' }}
    >
      <path
        d={getChartAreaPath(
          hours.map(({ clouds }) => clouds),
          percent,
        )}
        fill={colors.clouds}
        fillOpacity="0.35"
      />
      <path d={getChartAreaPath(rain, getChartValueRange(rain, { low: 0, high: 1 }))} fill={colors.rain} />
      <path d={getChartLinePath(pressures, scale)} stroke={colors.pressure} strokeWidth="2" />
    </Chart>
  )
})

interface Side {
  readonly axis: ForecastChartAxis
  /** Color of the line that the axis belongs to. */
  readonly color: string
  readonly mark?: string
}

interface ChartProps {
  readonly hours: readonly ForecastHour[]
  readonly left: Side
  readonly right: Side
  readonly children: ReactNode
}

/**
 * Chart of the hourly values. It's hidden from screen readers, which read the values of the selected hour above it.
 */
function Chart({ hours, left, right, children }: ChartProps) {
  const width = hours.length * chartHourColumnWidth
  const lines = left.axis.steps.map(({ value }) => `M0,${getChartYPosition(left.axis, value)}H${width}`).join('')
  return (
    <div className={styles.framed} aria-hidden="true">
      <Labels side={left} />
      <div className={styles.chart}>
        <svg viewBox={`0 0 ${width} ${chartViewBoxHeight}`} aria-hidden="true">
          {hours.map(
            ({ time, isNight }, hour) =>
              isNight && (
                <rect
                  key={time.epochMs}
                  x={hour * chartHourColumnWidth}
                  width={chartHourColumnWidth}
                  height={chartViewBoxHeight}
                  fill="#0006"
                />
              ),
          )}
          <path className={styles.grid} d={lines} />
          {children}
        </svg>
        <div className={styles.marker} />
      </div>
      <Labels side={right} />
    </div>
  )
}

function Labels({ side: { axis, color, mark = '' } }: { readonly side: Side }) {
  return (
    <div className={styles.labels} style={{ color }}>
      {axis.steps.map(({ value, label }) => (
        <span key={value} style={{ top: `${(100 * getChartYPosition(axis, value)) / chartViewBoxHeight}%` }}>
          {label}
          {mark}
        </span>
      ))}
    </div>
  )
}
