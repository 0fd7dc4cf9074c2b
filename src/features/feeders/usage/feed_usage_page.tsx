import { type ReactNode, useEffect } from 'react'
import { useServerData } from '../../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { useClosePageWithDevice } from '../../../domain/devices/use_device'
import { getFeedUsageAnalyticsProperties } from '../../../domain/feeders/feeder_analytics'
import { useDependency } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { DependencyScope } from '../../../kernel/scope'
import text from '../../../theme/text.module.css'
import type { BoundedDateRange } from '../../../utils/calendar_periods'
import type { TrackerType } from '../../../utils/tracker_and_calendar_periods'
import { FeedFormatter } from '../../../utils/units'
import { BarChart } from '../../../widgets/charts/bar_chart'
import { ChartCard } from '../../../widgets/charts/chart_card'
import { ChartPager } from '../../../widgets/charts/chart_pager'
import { ChartPeriodSelector } from '../../../widgets/charts/chart_period_selector'
import { calculateRunningTotals, getRainOrFeedAxisRange } from '../../../widgets/charts/chart_scale'
import { ModeBanner } from '../../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { ErrorBar } from '../../../widgets/states/loadable_view'
import type { FeederPageArgs } from '../feeders_routes'
import { feedersTexts } from '../feeders_texts'
import type { FeedUsage } from './feed_usage'
import { FeedUsageBloc } from './feed_usage_bloc'
import styles from './feed_usage_page.module.css'

const texts = feedersTexts.usage

export const registerPageDependencies = (scope: DependencyScope, { camera }: FeederPageArgs) =>
  scope.bind(FeedUsageBloc, FeedUsageBloc.make(camera))

const ranges: Readonly<Record<TrackerType, string>> = {
  day: 'Day',
  day24h: 'Day',
  week: 'Week',
  month: 'Month',
  quarter: '3 Months',
}

/** The days until the hopper is empty, and a chart of the dispensed feed. */
export default function FeedUsagePage({ argument: { camera } }: PageProps<FeederPageArgs>) {
  useClosePageWithDevice(camera)
  const bloc = useDependency(FeedUsageBloc)
  const analytics = useDependency(AnalyticsUseCase)
  useEffect(() => void bloc.loadFirstDay(), [bloc])
  const track = (event: string, action?: 'Ok' | 'Cancel') => {
    const range_selected = ranges[bloc.usage.pages.value.type]
    analytics.track(event, {
      ...getFeedUsageAnalyticsProperties(camera),
      range_selected,
      ...(action && { action }),
    })
  }
  return (
    <PageFrame title={texts.title} banner={<ModeBanner />}>
      <DaysLeft />
      <ChartPeriodSelector
        bloc={bloc.usage}
        onDatePicked={day => track('Homepage_DatePicker', day ? 'Ok' : 'Cancel')}
        onBack={() => track('Homepage_DatePicker_Previous')}
        onForward={() => track('Homepage_DatePicker_Next')}
      />
      <ChartPager bloc={bloc.usage} charts={1} failed={texts.failed}>
        {drawUsage}
      </ChartPager>
      <p className={`${styles.disclaimer} ${text.bodyMedium}`}>{texts.disclaimer}</p>
    </PageFrame>
  )
}

function DaysLeft() {
  const bloc = useDependency(FeedUsageBloc)
  const { status, data } = useServerData(bloc.daysLeft)
  const { name } = bloc.feeder
  if (status === 'failed' && data === undefined) {
    return <ErrorBar message={texts.daysFailed} onRetry={() => void bloc.daysLeft.reload()} />
  }
  const hasNoProgram = data === 'noProgram'
  return (
    <section className={styles.days} aria-busy={data === undefined}>
      <h2 className={text.titleMedium}>{name}</h2>
      <p className={text.headlineLarge}>
        {hasNoProgram ? texts.noProgram : data === undefined ? '\u00a0' : texts.daysLeft(data)}
      </p>
      <p className={text.bodyMedium}>{hasNoProgram ? texts.noProgramHint : texts.estimated}</p>
    </section>
  )
}

const pounds = new FeedFormatter('imperial')
const format = (value: number) => pounds.formatShown(value)
const colors = { low: '#bf5af2', high: '#bf5af2', line: '#eeeeee' }

/**
 * Draws bars for the amounts and, for periods of several days, a line for the running total. Both have the same scale.
 */
function drawUsage({ points, values }: FeedUsage, { days }: BoundedDateRange): ReactNode {
  const totals = days > 1 ? calculateRunningTotals(values) : undefined
  const total = Math.max(0, ...(totals ?? []).map(value => value ?? 0))
  return (
    <ChartCard title={texts.chart}>
      <BarChart
        title={texts.chart}
        name={texts.day}
        points={points}
        values={values}
        range={getRainOrFeedAxisRange(totals ?? values)}
        format={format}
        unit={pounds.unitLabel()}
        colors={colors}
        {...(totals && { line: { name: texts.total(format(total)), values: totals } })}
      />
    </ChartCard>
  )
}
