import type {
  AggregatedWeatherValueKey,
  WeatherStationReading,
  WeatherStationReadingHistory,
} from '../../cloud/api_calls/remote_weather_station'
import { type WindDirection, windDirectionFromDegrees } from '../../models/gallery/wind_direction'
import {
  type ChartIntervalTimeRange,
  findIntervalIndexForServerTime,
  splitIntoPeriods,
} from '../../utils/chart_time_intervals'
import { isSingleDayPeriod, type TrackerType } from '../../utils/tracker_and_calendar_periods'

/** One value for each time slot. Undefined if nothing was measured. */
export type WeatherChartSeriesValues = readonly (number | undefined)[]

type Trend = 'rising' | 'steady' | 'falling'

/** A weather station's measurements in one period, for the charts. Only the pressure is converted to another unit. */
export interface WeatherStationChartData {
  readonly type: TrackerType
  /**
   * The time slots of all charts except wind and rain. The length of a slot depends on the period of the chart: five
   * minutes for a day, an hour for a week, a day for a month, a week for three months.
   */
  readonly intervals: readonly ChartIntervalTimeRange[]
  readonly temperature: WeatherChartSeriesValues
  /**
   * Highest temperature of each day, or of each week in a three-month chart. Empty in a one-day chart. A one-week
   * chart also includes the day before, since the line starts there.
   */
  readonly highs: WeatherChartSeriesValues
  readonly lows: WeatherChartSeriesValues
  readonly windIntervals: readonly ChartIntervalTimeRange[]
  readonly wind: WeatherChartSeriesValues
  readonly gusts: WeatherChartSeriesValues
  /** Wind direction in each time slot, in degrees. Empty if the period isn't a single day. */
  readonly windDegrees: WeatherChartSeriesValues
  readonly directions: Readonly<Partial<Record<WindDirection, number>>>
  readonly humidity: WeatherChartSeriesValues
  /** Air pressure in inches of mercury. */
  readonly pressure: WeatherChartSeriesValues
  readonly pressureTrends: readonly (Trend | undefined)[]
  readonly rainIntervals: readonly ChartIntervalTimeRange[]
  readonly rain: WeatherChartSeriesValues
}

const hPaPerInHg = 33.8639

type Read = (reading: WeatherStationReading) => number | undefined

const readValue: Read = ({ value }) => value
const readPart =
  (key: AggregatedWeatherValueKey): Read =>
  ({ parts }) =>
    parts.findLast(each => each.key === key)?.value

/** Returns a value for each time slot: the last one that was measured in it. */
function valuesIn(
  intervals: readonly ChartIntervalTimeRange[],
  readings: readonly WeatherStationReading[] = [],
  read: Read = readValue,
): WeatherChartSeriesValues {
  const values: (number | undefined)[] = intervals.map(() => undefined)
  for (const reading of readings) {
    const value = read(reading)
    const at = value === undefined ? -1 : findIntervalIndexForServerTime(intervals, reading.startDate)
    if (at >= 0) values[at] = value
  }
  return values
}

/**
 * Returns the rainfall for each time slot. Readings that contain a sum (`sumRainfall`) are added up. A time slot
 * without such readings gets the value of its last reading. If several readings have the same start, only the last
 * one counts.
 */
function rainIn(
  intervals: readonly ChartIntervalTimeRange[],
  readings: readonly WeatherStationReading[] = [],
): WeatherChartSeriesValues {
  const latestReadings = [...new Map(readings.map(reading => [reading.startDate, reading])).values()]
  const sums: (number | undefined)[] = intervals.map(() => undefined)
  for (const reading of latestReadings) {
    const amount = readPart('sumRainfall')(reading)
    const at = amount === undefined ? -1 : findIntervalIndexForServerTime(intervals, reading.startDate)
    if (amount !== undefined && at >= 0) sums[at] = (sums[at] ?? 0) + amount
  }
  return valuesIn(intervals, latestReadings).map((value, at) => sums[at] ?? value)
}

export function createWeatherStationChartData(
  history: WeatherStationReadingHistory,
  type: TrackerType,
  start: Temporal.PlainDate,
): WeatherStationChartData {
  const intervals = splitIntoPeriods(type, start, 'rws')
  const days = type === 'week' ? splitIntoPeriods(type, start, 'camera', { additionalPeriod: true }) : intervals
  const windIntervals = type === 'month' ? splitIntoPeriods(type, start, 'camera') : intervals
  const rainIntervals = type === 'month' || type === 'quarter' ? intervals : splitIntoPeriods(type, start, 'camera')
  const { temperature, temperatureWeekly, wind, humidity, airPressure, rainFall } = history
  const filled = (values: WeatherChartSeriesValues) =>
    isSingleDayPeriod(type) ? fillShortGaps(values, intervals) : values

  const hourly = type === 'week' && temperatureWeekly?.length ? temperatureWeekly : temperature
  const pressure = filled(valuesIn(intervals, airPressure, reading => toInHg(reading.value)))
  return {
    type,
    intervals,
    temperature: filled(valuesIn(intervals, hourly, isSingleDayPeriod(type) ? readValue : readPart('avgTemperature'))),
    highs: isSingleDayPeriod(type) ? [] : valuesIn(days, temperature, readPart('avgHighTemperature')),
    lows: isSingleDayPeriod(type) ? [] : valuesIn(days, temperature, readPart('avgLowTemperature')),
    windIntervals,
    wind: filled(valuesIn(windIntervals, wind, readPart('avgWindSpeed'))),
    gusts: filled(valuesIn(windIntervals, wind, readPart('avgGustWindSpeed'))),
    windDegrees: isSingleDayPeriod(type) ? valuesIn(intervals, wind, readPart('avgWindDirection')) : [],
    directions: countDirections(history.windDirection),
    humidity: filled(valuesIn(intervals, humidity)),
    pressure,
    pressureTrends: getAirPressureTrends(pressure, type),
    rainIntervals,
    rain: rainIn(rainIntervals, rainFall),
  }
}

/** Converts air pressure to inches of mercury. Some stations report hectopascals instead. */
const toInHg = (value: number | undefined) => (value !== undefined && value > 100 ? value / hPaPerInHg : value)

function countDirections(
  readings: readonly WeatherStationReading[] = [],
): Readonly<Partial<Record<WindDirection, number>>> {
  const counts: Partial<Record<WindDirection, number>> = {}
  for (const { value } of readings) {
    if (value === undefined) continue
    const direction = windDirectionFromDegrees(value)
    counts[direction] = (counts[direction] ?? 0) + 1
  }
  return counts
}

const maxGapMs = 3_600_000

/** Fills gaps of up to an hour by interpolating between two readings. */
export function fillShortGaps(
  values: WeatherChartSeriesValues,
  intervals: readonly ChartIntervalTimeRange[],
): WeatherChartSeriesValues {
  const [first] = intervals
  const stepMs = first ? first.endMs - first.startMs : maxGapMs
  const filled = [...values]
  let last = -1
  values.forEach((value, at) => {
    if (value === undefined) return
    const from = values[last]
    if (from !== undefined && (at - last) * stepMs <= maxGapMs) {
      for (let between = last + 1; between < at; between += 1) {
        filled[between] = from + ((value - from) * (between - last)) / (at - last)
      }
    }
    last = at
  })
  return filled
}

const trendCounts: Readonly<Partial<Record<TrackerType, number>>> = { week: 14, month: 10 }

/**
 * Divides the period into sections of equal length, and returns for each section whether the air pressure is rising,
 * falling or steady.
 */
export function getAirPressureTrends(
  values: WeatherChartSeriesValues,
  type: TrackerType,
): readonly (Trend | undefined)[] {
  const length = Math.ceil(values.length / (trendCounts[type] ?? 12))
  const chunks = Array.from({ length: Math.ceil(values.length / length) }, (_, at) =>
    values.slice(at * length, (at + 1) * length),
  )
  const means = chunks.map(meanOf)
  return chunks.map((chunk, at) => {
    const before = means[at - 1]
    if (before !== undefined) return compare(before, means[at])
    const measured = chunk.filter(value => value !== undefined)
    if (measured.length === 0) return undefined
    if (isSingleDayPeriod(type)) return compare(measured[0], measured.at(-1))
    const middle = Math.ceil(chunk.length / 2)
    return compare(meanOf(chunk.slice(0, middle)), meanOf(chunk.slice(middle))) ?? 'steady'
  })
}

function meanOf(values: WeatherChartSeriesValues): number | undefined {
  const measured = values.filter(value => value !== undefined)
  if (measured.length === 0) return undefined
  return Math.trunc((measured.reduce((sum, value) => sum + value, 0) / measured.length) * 1000) / 1000
}

function compare(from: number | undefined, to: number | undefined): Trend | undefined {
  if (from === undefined || to === undefined) return undefined
  return from === to ? 'steady' : to > from ? 'rising' : 'falling'
}
