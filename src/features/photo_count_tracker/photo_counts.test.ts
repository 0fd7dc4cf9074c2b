import { expect, it } from 'vitest'
import type { TrackerGroupInfoModel, TrackerGroupModel } from '../../cloud/api_calls/photo_count_tracker'
import type { MeasurementUnit } from '../../models/display_options'
import type { TrackerType } from '../../utils/tracker_and_calendar_periods'
import { calculatePhotoCountsForCharts, type PhotoCountChartData } from './photo_counts'

type Info = Partial<TrackerGroupInfoModel> & { readonly count: number }

function count(
  aggregation: TrackerGroupModel['aggregation'],
  infos: readonly Info[],
  {
    type = 'day',
    unit = 'imperial',
    start = '2024-04-01',
  }: { type?: TrackerType; unit?: MeasurementUnit; start?: string } = {},
) {
  const trackerInfos = infos.map(info => ({ startDate: undefined, value: undefined, ...info }))
  return calculatePhotoCountsForCharts([{ aggregation, trackerInfos }], {
    type,
    unit,
    start: Temporal.PlainDate.from(start),
  })
}

/** The counts above zero, with their labels. */
const nonZero = ({ points, counts, rows }: PhotoCountChartData) => ({
  chart: points.flatMap(({ label }, at) => (counts[at] ? [`${label} ${counts[at]}`] : [])),
  table: rows.flatMap(({ label, count }) => (count ? [`${label}: ${count}`] : [])),
})

it.each([
  ['imperial', ['70° 7'], ['70 - 85: 7'], '70 - 75'],
  ['metric', ['20° 3', ' 4'], ['20 - 30: 7'], '22.5 - 25'],
] as const)('groups photos by temperature in %s units', (unit, chart, table, peak) => {
  const infos = [
    { value: '72', count: 3 },
    { value: '74', count: 4 },
    { value: 'cold', count: 9 },
  ]
  const { temperature } = count('temperature', infos, { unit })
  expect(nonZero(temperature)).toEqual({ chart, table })
  expect(temperature.peak).toBe(peak)
})

it('includes the lower limit of a temperature range, and labels the open ranges', () => {
  const { temperature } = count('temperature', [
    { value: '-4', count: 1 },
    { value: '10', count: 2 },
    { value: '125', count: 3 },
  ])
  expect(nonZero(temperature)).toEqual({
    chart: ['<0° 1', '10° 2', '>100° 3'],
    table: ['<0: 1', '10 - 25: 2', '>100: 3'],
  })
  expect(count('temperature', [], { unit: 'metric' }).temperature.rows.map(({ label }) => label)).toEqual([
    '<-20',
    '-20 - -10',
    '-10 - 0',
    '0 - 10',
    '10 - 20',
    '20 - 30',
    '30 - 40',
    '>40',
  ])
})

it('uses the camera’s local time, not the phone’s', () => {
  const late = { startDate: '2024-04-01T23:00:00.000-05:00', count: 2 }
  const { perDay, total } = count('perDay', [late, { startDate: '2024-04-02T00:00:00.000-05:00', count: 7 }])
  expect([perDay.counts[23], total, perDay.rows.at(-1)]).toEqual([2, 2, { label: '9PM - 12AM', count: 2 }])
})

it('has a bar for each day of a month and a row for each week', () => {
  const { perDay } = count('perDay', [], { type: 'month' })
  expect(perDay.points.flatMap(({ label }) => label || [])).toEqual(['1', '8', '15', '22', '30'])
  expect(perDay.rows.map(({ label }) => label)).toEqual([
    'Apr 1 - 7',
    'Apr 8 - 14',
    'Apr 15 - 21',
    'Apr 22 - 28',
    'Apr 29 - 30',
  ])
})

it('finds the busiest time: the first of several, adding up cameras in different time zones', () => {
  const at = (startDate: string, count: number) => ({ startDate, count })
  const hours = [at('2024-04-01T14:00:00-05:00', 5), at('2024-04-01T16:00:00-05:00', 5)]
  expect(count('perDay', hours).perDay.peak).toBe('2:00 pm')
  expect(count('perDay', hours, { type: 'day24h' }).perDay.peak).toBe('14:00')
  const others = [...hours, at('2024-04-01T16:00:00-06:00', 1)]
  expect(count('perDay', others, { type: 'day24h' }).perDay.peak).toBe('16:00')
  expect(count('perDay', [at('2024-04-07T00:00:00-05:00', 3)], { type: 'quarter' }).perDay.peak).toBe('Apr 7')
})

it('adds up several entries of a direction, given by name or in degrees', () => {
  const { windDirection } = count('windDirection', [
    { value: 'SouthEast', count: 4 },
    { value: '135', count: 9 },
    { value: 'West', count: 10 },
    { value: 'up', count: 99 },
  ])
  expect(nonZero(windDirection).chart).toEqual(['SE 13', 'W 10'])
  expect([windDirection.peak, windDirection.shortPeak]).toEqual(['Southeast', 'SE'])
  expect(count('sunPhase', [{ value: 'Dusk', count: 0 }]).sunPhase.peak).toBeUndefined()
})

it('ignores photos whose time can’t be parsed', () => {
  const { perDay } = count('perDay', [
    { startDate: 'noon', count: 9 },
    { count: 5 },
    { startDate: '2024-04-01T06:00:00-05:00', count: 2 },
  ])
  expect(perDay.counts.reduce((sum, each) => sum + each, 0)).toBe(2)
})
