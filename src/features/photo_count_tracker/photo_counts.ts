import { bisectRight, range, sum } from 'd3-array'
import type { TrackerGroupInfoModel, TrackerGroupModel } from '../../cloud/api_calls/photo_count_tracker'
import type { MeasurementUnit } from '../../models/display_options'
import { MoonPhase } from '../../models/gallery/gallery_item_model'
import { ImageDirection } from '../../models/gallery/photo_compass_direction'
import { weatherValueTexts } from '../../models/gallery/weather_texts'
import { type WindDirection, windDirectionFromDegrees, windDirectionValues } from '../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../models/gallery/wind_direction_texts'
import { defineServerEnum } from '../../models/json_schemas'
import { type LocalDateTime, parseCameraLocal } from '../../utils/camera_time'
import { periodLabel, pointLabel } from '../../utils/chart_period_labels'
import { findIntervalIndexForServerTime, splitIntoPeriods } from '../../utils/chart_time_intervals'
import { formatShortTimeOfDay } from '../../utils/date_formats'
import { isSingleDayPeriod, type TrackerType } from '../../utils/tracker_and_calendar_periods'
import { TemperatureFormatter } from '../../utils/units'
import { createXAxisPoints, type XAxisPoint } from '../../widgets/charts/x_axis_points'
import { moonIcons } from '../../widgets/icons/battery_and_moon_icons'
import { photoCountTrackerTexts as texts } from './photo_count_tracker_texts'

/**
 * How many photos there are for each value of a property, such as the temperature. Contains the numbers for a chart,
 * and for a table with fewer rows.
 */
export interface PhotoCountChartData {
  readonly points: readonly XAxisPoint[]
  readonly counts: readonly number[]
  readonly rows: readonly { readonly label: string; readonly count: number }[]
  /** The value with the most photos, such as "Southeast" for the wind direction. Undefined if there are no photos. */
  readonly peak: string | undefined
  /** Shorter text for `peak` on small screens. */
  readonly shortPeak?: string | undefined
}

export const photoCountChartKinds = [
  'perDay',
  'sunPhase',
  'direction',
  'windDirection',
  'temperature',
  'moonPhase',
] as const satisfies readonly TrackerGroupModel['aggregation'][]
export type PhotoCountChartKind = (typeof photoCountChartKinds)[number]

/** All photo counts of one period. */
export interface PhotoCountsForCharts extends Readonly<Record<PhotoCountChartKind, PhotoCountChartData>> {
  readonly type: TrackerType
  readonly unit: MeasurementUnit
  readonly total: number
}

interface Period {
  readonly type: TrackerType
  readonly start: Temporal.PlainDate
  readonly unit: MeasurementUnit
}

type Infos = readonly TrackerGroupInfoModel[]

export function calculatePhotoCountsForCharts(
  groups: readonly TrackerGroupModel[],
  { type, start, unit }: Period,
): PhotoCountsForCharts {
  const infosOf = (kind: PhotoCountChartKind) =>
    groups.find(({ aggregation }) => aggregation === kind)?.trackerInfos ?? []
  const perDay = byTime(infosOf('perDay'), type, start)
  return {
    type,
    unit,
    total: sum(perDay.counts),
    perDay,
    sunPhase: byMember(infosOf('sunPhase'), SunPhase.members, SunPhase.fromWire, phase => ({
      label: texts.sunPhases[phase],
      title: texts.sunPhases[phase],
    })),
    direction: byDirection(infosOf('direction')),
    windDirection: byDirection(infosOf('windDirection')),
    temperature: byTemperature(infosOf('temperature'), unit),
    moonPhase: byMember(infosOf('moonPhase'), MoonPhase.members, MoonPhase.fromWire, phase => ({
      label: '',
      icon: moonIcons[phase],
      title: weatherValueTexts.moonPhase[phase],
    })),
  }
}

/**
 * Adds up the photos for each position on a chart's axis. Several of the server's entries can belong to the same
 * position.
 */
function countsAt(
  infos: Infos,
  pointCount: number,
  indexOf: (info: TrackerGroupInfoModel) => number,
): readonly number[] {
  const counts = Array<number>(pointCount).fill(0)
  for (const info of infos) {
    const index = indexOf(info)
    if (index >= 0 && index < pointCount) counts[index] = (counts[index] ?? 0) + info.count
  }
  return counts
}

/**
 * Returns the index of the highest count. If several counts are equally high, returns the last of their indexes.
 * Returns -1 if there are no photos.
 */
function busiest(counts: readonly number[]): number {
  const highest = Math.max(0, ...counts)
  return highest > 0 ? counts.lastIndexOf(highest) : -1
}

function byTime(infos: Infos, type: TrackerType, start: Temporal.PlainDate): PhotoCountChartData {
  const [fine, coarse] = [false, true].map(coarse => {
    const intervals = splitIntoPeriods(type, start, 'camera', { coarse })
    return {
      intervals,
      counts: countsAt(infos, intervals.length, info => findIntervalIndexForServerTime(intervals, info.startDate)),
    }
  }) as [Split, Split]
  return {
    points: createXAxisPoints(type, fine.intervals),
    counts: fine.counts,
    rows: coarse.intervals.map((interval, at) => ({
      label: periodLabel(interval, type),
      count: coarse.counts[at] ?? 0,
    })),
    peak: busiestTime(infos, type),
  }
}

/** Returns the start of the time slot that was counted. Undefined if it can't be parsed. */
function startOf({ startDate }: TrackerGroupInfoModel): LocalDateTime | undefined {
  try {
    return parseCameraLocal(startDate)
  } catch {
    return undefined
  }
}

interface Split {
  readonly intervals: ReturnType<typeof splitIntoPeriods>
  readonly counts: readonly number[]
}

/**
 * Returns the hour or day with the most photos, even if a bar of the chart covers several hours or days. If several
 * have equally many photos, returns the first of them.
 */
function busiestTime(infos: Infos, type: TrackerType): string | undefined {
  const counts = new Map<string, number>()
  for (const info of infos) {
    const start = startOf(info)
    if (!start) continue
    const time = Temporal.PlainDateTime.from(start).toString()
    counts.set(time, (counts.get(time) ?? 0) + info.count)
  }
  const [time, most] = [...counts].reduce((best, each) => (each[1] > best[1] ? each : best), ['', 0])
  if (most === 0) return undefined
  const busiestStart = Temporal.PlainDateTime.from(time)
  if (isSingleDayPeriod(type)) return formatShortTimeOfDay(busiestStart, type === 'day')
  // In the charts of a month, the labels are only the number of the day, such as "9". So this uses the labels for a
  // quarter, which include the month.
  return pointLabel(busiestStart, type === 'month' ? 'quarter' : type)
}

const SunPhase = defineServerEnum({ dawn: 'Dawn', daytime: 'Daytime', dusk: 'Dusk', night: 'Night' })

function byMember<Member extends string>(
  infos: Infos,
  members: readonly Member[],
  memberOf: (value: string | undefined) => Member | undefined,
  pointOf: (member: Member) => XAxisPoint,
): PhotoCountChartData {
  const counts = countsAt(infos, members.length, ({ value }) => {
    const member = memberOf(value)
    return member ? members.indexOf(member) : -1
  })
  const points = members.map(pointOf)
  return {
    points,
    counts,
    rows: points.map(({ title }, at) => ({ label: title, count: counts[at] ?? 0 })),
    peak: points[busiest(counts)]?.title,
  }
}

function byDirection(infos: Infos): PhotoCountChartData {
  const counted = byMember(infos, windDirectionValues, directionOf, direction => ({
    label: compassDirectionTexts[direction].short,
    title: compassDirectionTexts[direction].long,
  }))
  return { ...counted, shortPeak: counted.points[busiest(counted.counts)]?.label }
}

/** Converts a direction from the server, which is either a name or a number of degrees. */
function directionOf(value: string | undefined): WindDirection | undefined {
  const named = ImageDirection.fromWire(value)
  // Both lists have the same order: clockwise from north.
  if (named) return windDirectionValues[ImageDirection.members.indexOf(named)]
  return value && Number.isFinite(Number(value)) ? windDirectionFromDegrees(Number(value)) : undefined
}

/** Limits between the temperature ranges. The first range has no lower limit, and the last one has no upper limit. */
const temperatureBounds = {
  imperial: { chart: range(0, 121, 5), table: [0, 10, 25, 40, 55, 70, 85, 100] },
  metric: { chart: range(-20, 51, 2.5), table: range(-20, 41, 10) },
} as const satisfies Readonly<Record<MeasurementUnit, object>>

function byTemperature(infos: Infos, unit: MeasurementUnit): PhotoCountChartData {
  const { chart, table } = temperatureBounds[unit]
  const formatter = new TemperatureFormatter(unit)
  const count = (bounds: readonly number[]) =>
    countsAt(infos, bounds.length + 1, ({ value }) => {
      const stored = value ? Number(value) : Number.NaN
      return Number.isFinite(stored) ? bisectRight(bounds, formatter.toDisplayUnit(stored)) : -1
    })
  const counts = count(chart)
  const busiestRange = busiest(counts)
  return {
    points: counts.map((_, at) => ({
      label: temperatureLabel(at, chart, table),
      title: `${rangeLabel(at, chart)} ${formatter.unitLabel()}`,
    })),
    counts,
    rows: count(table).map((count, at) => ({ label: rangeLabel(at, table), count })),
    peak: busiestRange < 0 ? undefined : rangeLabel(busiestRange, chart),
  }
}

function rangeLabel(at: number, bounds: readonly number[]): string {
  if (at === 0) return `<${bounds[0]}`
  return at === bounds.length ? `>${bounds[at - 1]}` : `${bounds[at - 1]} - ${bounds[at]}`
}

/**
 * Returns the label of a bar in the temperature chart, or an empty text. The bars are narrow, so between the first
 * and the last one, only temperatures in `table` are labeled.
 */
function temperatureLabel(at: number, chart: readonly number[], table: readonly number[]): string {
  if (at === 0) return `<${chart[0]}°`
  if (at === chart.length) return `>${table.at(-1)}°`
  const from = chart[at - 1] ?? 0
  return from !== table[0] && table.includes(from) ? `${from}°` : ''
}
