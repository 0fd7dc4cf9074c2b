import { type ReactNode, useEffect, useState } from 'react'
import { type BoundedDateRange, getCurrentPhoneDate } from '../../src/utils/calendar_periods'
import { splitIntoPeriods } from '../../src/utils/chart_time_intervals'
import type { TrackerType } from '../../src/utils/tracker_and_calendar_periods'
import { waitMilliseconds } from '../../src/utils/wait_milliseconds'
import { BarChart } from '../../src/widgets/charts/bar_chart'
import { CalendarBloc } from '../../src/widgets/charts/calendar_bloc'
import { ChartCard } from '../../src/widgets/charts/chart_card'
import { ChartPager } from '../../src/widgets/charts/chart_pager'
import { ChartPeriodSelector } from '../../src/widgets/charts/chart_period_selector'
import { calculateRunningTotals, getRainOrFeedAxisRange, percentAxisRange } from '../../src/widgets/charts/chart_scale'
import { LineChart } from '../../src/widgets/charts/line_chart'
import { createXAxisPoints, type XAxisPoint } from '../../src/widgets/charts/x_axis_points'
import { KitScope } from '../kit_scope'

export const title = 'Pages of charts'

interface Readings {
  readonly points: readonly XAxisPoint[]
  readonly values: readonly number[]
}

const responseMs = 1200

/** Simulates a server that takes a while for each period. */
async function measure(range: BoundedDateRange, type: TrackerType): Promise<Readings> {
  await waitMilliseconds(responseMs)
  const points = createXAxisPoints(type, splitIntoPeriods(type, range.start, 'rws'), { isRws: true })
  const shift = range.start.month
  return { points, values: points.map((_, at) => 50 + 30 * Math.sin(at / 4 + shift) + 10 * Math.sin(at * 0.9)) }
}

export default function PagesOfCharts() {
  const [bloc] = useState(() => new CalendarBloc(measure, getCurrentPhoneDate().subtract({ years: 1 }), 'month'))
  useEffect(() => () => bloc.dispose(), [bloc])
  return (
    <KitScope>
      <div style={{ marginInline: -16 }}>
        <ChartPeriodSelector bloc={bloc} />
        <ChartPager bloc={bloc} charts={6} failed="The weather didn’t load">
          {drawCharts}
        </ChartPager>
      </div>
    </KitScope>
  )
}

const lines = ['Temperature', 'Wind', 'Humidity', 'Air pressure'] as const
const bars = ['Rain', 'Feed'] as const

function drawCharts({ points, values }: Readings): ReactNode {
  const axes = { points, format: (value: number) => value.toFixed(), unit: '%' }
  return (
    <>
      {lines.map(name => (
        <ChartCard key={name} title={name}>
          <LineChart {...axes} title={name} series={[{ name, values }]} range={percentAxisRange} />
        </ChartCard>
      ))}
      {bars.map(name => (
        <ChartCard key={name} title={name}>
          <BarChart
            {...axes}
            title={name}
            name="Day"
            values={values}
            line={{ name: 'Total', values: calculateRunningTotals(values) }}
            range={getRainOrFeedAxisRange(calculateRunningTotals(values))}
          />
        </ChartCard>
      ))}
    </>
  )
}
