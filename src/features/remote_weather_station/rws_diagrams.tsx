import { memo, type ReactNode, useMemo } from 'react'
import type { MeasurementUnit } from '../../models/display_options'
import { windDirectionFromDegrees } from '../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../models/gallery/wind_direction_texts'
import { isSingleDayPeriod } from '../../utils/tracker_and_calendar_periods'
import {
  type MeasurementFormatter,
  PressureFormatter,
  RainfallInchAndMmFormatter,
  TemperatureFormatter,
  WindFormatter,
} from '../../utils/units'
import { BarChart } from '../../widgets/charts/bar_chart'
import { ChartCard } from '../../widgets/charts/chart_card'
import {
  calculateRunningTotals,
  formatAirPressureAxisLabel,
  getAirPressureAxisRange,
  getRainOrFeedAxisRange,
  getTemperatureAxisRange,
  getWindSpeedAxisRange,
  percentAxisRange,
} from '../../widgets/charts/chart_scale'
import { DirectionFrequencyChart } from '../../widgets/charts/direction_frequency_chart'
import { HighLowTemperatureChart } from '../../widgets/charts/high_low_temperature_chart'
import { LineChart } from '../../widgets/charts/line_chart'
import { PressureTrendIcons, WindDirectionArrows } from '../../widgets/charts/wind_and_pressure_icons'
import { createXAxisPoints, type XAxisPoint } from '../../widgets/charts/x_axis_points'
import { weatherStationTexts as texts } from './remote_weather_station_texts'
import type { WeatherChartSeriesValues, WeatherStationChartData } from './weather_station_chart_data'

interface RwsDiagramsProps {
  readonly series: WeatherStationChartData
  readonly unit: MeasurementUnit
}

interface DiagramProps extends RwsDiagramsProps {
  /** The time slots that most of the charts share. */
  readonly points: readonly XAxisPoint[]
}

const toDisplayUnits = (formatter: MeasurementFormatter, values: WeatherChartSeriesValues): WeatherChartSeriesValues =>
  values.map(value => (value === undefined ? undefined : formatter.toDisplayUnit(value)))

const isLongPeriod = ({ type }: WeatherStationChartData) => type === 'month' || type === 'quarter'
const noteOf = ({ type }: WeatherStationChartData, notes: Readonly<Partial<Record<string, string>>>) => notes[type]

/**
 * The charts of one period. Memoized, since the neighboring periods are rendered in advance: when the user swipes to
 * them, their charts aren't rendered again.
 */
export const RwsDiagrams = memo(function RwsDiagrams({ series, unit }: RwsDiagramsProps) {
  const points = useMemo(() => createXAxisPoints(series.type, series.intervals, { isRws: true }), [series])
  const chartProps = { series, unit, points }
  return (
    <>
      <Temperature {...chartProps} />
      <Wind {...chartProps} />
      {!isSingleDayPeriod(series.type) && (
        <ChartCard title={texts.windDirection} note={texts.directionsDisclosure}>
          <DirectionFrequencyChart title={texts.windDirection} counts={series.directions} />
        </ChartCard>
      )}
      <Humidity {...chartProps} />
      <Pressure {...chartProps} />
      <Rain series={series} unit={unit} />
    </>
  )
})

function Temperature({ series, unit, points }: DiagramProps): ReactNode {
  const { type } = series
  const formatter = useMemo(() => new TemperatureFormatter(unit), [unit])
  const { values, highs, lows, range } = useMemo(() => {
    const [values, highs, lows] = [series.temperature, series.highs, series.lows].map(each =>
      toDisplayUnits(formatter, each),
    )
    const all = [...(values ?? []), ...(highs ?? []), ...(lows ?? [])]
    return {
      values: values ?? [],
      highs: highs ?? [],
      lows: lows ?? [],
      range: getTemperatureAxisRange(all, isLongPeriod(series)),
    }
  }, [series, formatter])
  const chartProps = {
    title: texts.temperature,
    points,
    range,
    unit: formatter.unitLabel(),
    format: (value: number) => formatter.formatShown(value),
  }
  const days = useMemo(() => highs.map((high, day) => ({ high, low: lows[day] })), [highs, lows])
  return (
    <ChartCard title={texts.temperature} note={noteOf(series, texts.averageWeatherDisclosure)}>
      {type === 'week' ? (
        <HighLowTemperatureChart
          {...chartProps}
          values={values}
          days={days.slice(1, 8)}
          {...(days[0] && { dayBefore: days[0] })}
        />
      ) : (
        <LineChart
          {...chartProps}
          series={[
            { name: highs.length > 0 ? texts.average : texts.temperature, values },
            ...(highs.length > 0
              ? [
                  { name: texts.high, values: highs },
                  { name: texts.low, values: lows },
                ]
              : []),
          ]}
        />
      )}
    </ChartCard>
  )
}

/**
 * Number of time slots for each wind mark. A day has a slot every five minutes, which makes one mark every two hours.
 */
const slotsPerMark = 24

function Wind({ series, unit, points: sharedPoints }: DiagramProps) {
  const { type, windIntervals, windDegrees } = series
  const formatter = useMemo(() => new WindFormatter(unit, 'metric'), [unit])
  const points = useMemo(
    () => (type === 'month' ? createXAxisPoints(type, windIntervals) : sharedPoints),
    [type, windIntervals, sharedPoints],
  )
  const { speeds, gusts, range } = useMemo(() => {
    // Uses exact values, since rounded ones would make steps in the line.
    const exact = new WindFormatter('metric', unit)
    const [speeds = [], gusts = []] = [series.wind, series.gusts].map(values =>
      values.map(value => (value === undefined ? undefined : exact.fromDisplayUnit(value))),
    )
    return { speeds, gusts, range: getWindSpeedAxisRange([...speeds, ...gusts], isLongPeriod(series)) }
  }, [series, unit])
  const format = (value: number, index: number) => {
    const from = windDegrees[index]
    const text = formatter.formatShown(Number(value.toFixed(value < 1 ? 1 : 0)))
    return from === undefined ? text : `${text} ${compassDirectionTexts[windDirectionFromDegrees(from)].short}`
  }
  return (
    <ChartCard title={texts.wind} note={noteOf(series, texts.averageWeatherDisclosure)}>
      <LineChart
        title={texts.wind}
        points={points}
        series={[
          { name: texts.average, values: speeds },
          { name: texts.gust, values: gusts },
        ]}
        range={range}
        format={format}
        unit={formatter.unitLabel()}
        marks={
          windDegrees.some(each => each !== undefined) && (
            <WindDirectionArrows
              title={texts.windFrom}
              degrees={windDegrees.filter((_, at) => at % slotsPerMark === 0)}
            />
          )
        }
      />
    </ChartCard>
  )
}

function Humidity({ series, points }: DiagramProps) {
  const { humidity } = series
  const lines = useMemo(() => [{ name: texts.humidity, values: humidity }], [humidity])
  return (
    <ChartCard title={texts.humidity} note={noteOf(series, texts.averageWeatherDisclosure)}>
      <LineChart
        title={texts.humidity}
        points={points}
        series={lines}
        range={percentAxisRange}
        format={value => `${Math.round(value)}%`}
        unit="%"
      />
    </ChartCard>
  )
}

function Pressure({ series, unit, points }: DiagramProps) {
  const { pressure, pressureTrends } = series
  const formatter = useMemo(() => new PressureFormatter(unit, 2), [unit])
  const { lines, range } = useMemo(() => {
    const values = toDisplayUnits(formatter, pressure)
    return { lines: [{ name: texts.airPressure, values }], range: getAirPressureAxisRange(values, unit) }
  }, [pressure, formatter, unit])
  return (
    <ChartCard title={texts.airPressure} note={noteOf(series, texts.averageWeatherDisclosure)}>
      <LineChart
        title={texts.airPressure}
        points={points}
        series={lines}
        range={range}
        axisText={formatAirPressureAxisLabel}
        format={value => formatter.formatShown(value)}
        unit={formatter.unitLabel('title')}
        marks={
          pressureTrends.some(each => each !== undefined) && (
            <PressureTrendIcons title={texts.airPressure} trends={pressureTrends} />
          )
        }
      />
    </ChartCard>
  )
}

function Rain({ series, unit }: RwsDiagramsProps) {
  const { type, rainIntervals, rain } = series
  const formatter = useMemo(() => new RainfallInchAndMmFormatter(unit), [unit])
  const isSummed = !isSingleDayPeriod(type)
  const isRws = isLongPeriod(series)
  const points = useMemo(() => createXAxisPoints(type, rainIntervals, { isRws }), [type, rainIntervals, isRws])
  const { values, line, range } = useMemo(() => {
    const values = toDisplayUnits(formatter, rain)
    const totals = calculateRunningTotals(values)
    const line = { name: texts.total, values: totals }
    return { values, line: isSummed ? line : undefined, range: getRainOrFeedAxisRange(isSummed ? totals : values) }
  }, [rain, formatter, isSummed])
  return (
    <ChartCard title={texts.rainFall} note={noteOf(series, texts.rainDisclosure)}>
      <BarChart
        title={texts.rainFall}
        name={texts.each[type]}
        points={points}
        values={values}
        {...(line && { line })}
        range={range}
        format={value => formatter.formatShown(value)}
        unit={formatter.unitLabel('title')}
      />
    </ChartCard>
  )
}
