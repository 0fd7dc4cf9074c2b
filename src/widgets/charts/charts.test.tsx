import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it } from 'vitest'
import { splitIntoPeriods } from '../../utils/chart_time_intervals'
import { BarChart } from './bar_chart'
import {
  createChartLineSvgPaths,
  getVerticalPositionOnCurve,
  pointPositions,
  splitChartLineAtGaps,
} from './chart_geometry'
import {
  type AxisRange,
  calculateRunningTotals,
  formatAirPressureAxisLabel,
  formatPhotoCountAxisLabel,
  getAirPressureAxisRange,
  getPhotoCountAxisRange,
  getRainOrFeedAxisRange,
  getTemperatureAxisRange,
  getWindSpeedAxisRange,
} from './chart_scale'
import { getPointCountPerTableRow } from './chart_table'
import { DirectionFrequencyChart } from './direction_frequency_chart'
import { HighLowTemperatureChart } from './high_low_temperature_chart'
import { LineChart } from './line_chart'
import { createXAxisPoints } from './x_axis_points'

it.each<[string, AxisRange, number, number]>([
  ['a day’s temperature', getTemperatureAxisRange([undefined, -3.2, 21.3]), -10, 28],
  ['a month’s temperature', getTemperatureAxisRange([-3.2, 21.3], true), -10, 30],
  ['a light wind', getWindSpeedAxisRange([2, 3]), 0, 8],
  ['metric pressure', getAirPressureAxisRange([40, 1013.2], 'metric'), 0, 1060],
  ['imperial pressure', getAirPressureAxisRange([29.6, 30.2], 'imperial'), 29.4, 30.6],
  ['no rain', getRainOrFeedAxisRange([0, undefined]), 0, 0.2],
  ['a little rain', getRainOrFeedAxisRange([0.33]), 0, 0.4],
  ['some rain', getRainOrFeedAxisRange([0.5]), 0, 0.6],
  ['more rain', getRainOrFeedAxisRange([1.2]), 0, 2],
  ['rain that is just too much for two inches', getRainOrFeedAxisRange([2.04]), 0, 4],
  ['much rain', getRainOrFeedAxisRange([2.5]), 0, 4],
  ['no photos', getPhotoCountAxisRange([0, 0]), 0, 100],
  ['few photos', getPhotoCountAxisRange([2, 5]), 0, 6],
  ['nothing at all', getTemperatureAxisRange([]), -6, 6],
])('the axis fits %s', (_, { min, max }, low, high) => {
  expect([min, max]).toEqual([low, high])
})

it('formats the numbers of an axis as short as possible', () => {
  const range = { min: 0, max: 1 }
  expect([29.926, 1013.6, 0].map(value => formatAirPressureAxisLabel(value, range))).toEqual(['29.92', '1014', '0'])
  expect([999, 499.5, 1500].map(value => formatPhotoCountAxisLabel(value, range))).toEqual(['999', '499.5', '1.5k'])
  expect(calculateRunningTotals([1, undefined, 2])).toEqual([1, undefined, 3])
})

it('interrupts a line where values are missing, and draws a single value as a short line', () => {
  const stretches = splitChartLineAtGaps([5, 10, undefined, 0, undefined], pointPositions(5), { min: 0, max: 10 })
  expect(stretches).toEqual([
    [
      { x: 3, y: 50 },
      { x: 26.5, y: 0 },
    ],
    [
      { x: 61.75, y: 100 },
      { x: 85.25, y: 100 },
    ],
  ])
  expect(createChartLineSvgPaths(stretches).line).toMatch(/^M3,50C[^M]*M61.75,100C[^M]*$/)
  expect(getVerticalPositionOnCurve(stretches[0] ?? [], 14.75)).toBeCloseTo(25, 1)
})

it('picks table rows at full hours or days', () => {
  expect([288, 168, 90, 31, 13, 1].map(getPointCountPerTableRow)).toEqual([12, 6, 3, 1, 1, 1])
})

const week = createXAxisPoints('week', splitIntoPeriods('week', Temporal.PlainDate.from('2024-05-06'), 'camera'))
const same = { min: 20, max: 20 }
const common = { points: week, format: (value: number) => `${value} °F`, unit: '°F' }

it.each([
  [
    'a line of one value',
    <LineChart key="" {...common} title="T" series={[{ name: 'A', values: [20] }]} range={same} />,
  ],
  [
    'one point',
    <LineChart
      key=""
      {...common}
      title="T"
      points={week.slice(0, 1)}
      series={[{ name: 'A', values: [20] }]}
      range={same}
    />,
  ],
  ['bars of nothing', <BarChart key="" {...common} title="T" values={[0, 20, undefined]} range={{ min: 0, max: 0 }} />],
  [
    'a day without readings',
    <HighLowTemperatureChart
      key=""
      {...common}
      title="T"
      values={[20]}
      days={week.map((_, at) => ({ high: at === 2 ? undefined : 20, low: undefined }))}
      range={same}
    />,
  ],
])('draws %s, and lists its values for screen readers', (_, chart) => {
  const html = renderToStaticMarkup(chart)
  expect(html).not.toContain('NaN')
  expect(html).toMatch(/<th scope="row">Mon<\/th>.*20 °F/)
})

it('scales the longest slice of a wind rose to the outer ring', () => {
  const html = renderToStaticMarkup(<DirectionFrequencyChart title="Wind" counts={{ north: 10, east: 5 }} />)
  expect(html.match(/<path d="M[^"]*A(\d+)/g)).toHaveLength(2)
  expect(html).toContain('A100,100')
  expect(html).toContain('A50,50')
  expect(html).toContain('<th scope="row">East</th><td>5</td>')
  expect(renderToStaticMarkup(<DirectionFrequencyChart title="Wind" counts={{}} />)).not.toContain('NaN')
})
