import { memo, type ReactNode, useDeferredValue, useEffect } from 'react'
import { useServerData } from '../../cloud/use_server_data'
import type { ServerData } from '../../kernel/server_data'
import { type Loadable, useObservableValue } from '../../kernel/state'
import { useTimeDependentValue } from '../../kernel/use_time_dependent_value'
import type { BoundedDateRange } from '../../utils/calendar_periods'
import { getNearestPageIndex } from '../pager/pager_controller'
import { SwipeablePager } from '../pager/swipeable_pager'
import { LoadableView } from '../states/loadable_view'
import { ShaderProgressWidget } from '../states/placeholders_and_shimmering_skeletons'
import type { CalendarBloc } from './calendar_bloc'
import styles from './chart_pager.module.css'

interface ChartPagerProps<T> {
  readonly bloc: CalendarBloc<T>
  /** Number of charts on a page, for the skeleton. */
  readonly charts: number
  /** Title of the error: "The weather didn’t load". */
  readonly failed: string
  /** Renders the charts of one period. Pass a stable function, so that unchanged pages aren't rendered again. */
  readonly children: (data: T, range: BoundedDateRange) => ReactNode
}

/** Returns the data of the period that the pager shows, and keeps them up to date. */
export function useShownPeriod<T>({ pages, data, pager }: Pick<CalendarBloc<T>, 'pages' | 'data' | 'pager'>) {
  const page = useObservableValue(pager.position, getNearestPageIndex)
  const range = useObservableValue(pages).range(page)
  const value = useServerData(useObservableValue(data).of(range))
  return { page, range, value }
}

/** Pager with the charts of one period on each page. Older periods are on the left. */
export function ChartPager<T>({ bloc, charts, failed, children }: ChartPagerProps<T>) {
  const pages = useObservableValue(bloc.pages)
  const data = useObservableValue(bloc.data)
  const shown = useShownPeriod(bloc)
  const today = useTimeDependentValue(bloc.today)
  useEffect(() => bloc.extendTo(today), [bloc, today])
  return (
    <SwipeablePager controller={bloc.pager} count={pages.lastPage + 1} next="left">
      {page => {
        const range = pages.range(page)
        // Loads the shown page first, so that the adjacent pages don't delay it.
        const isNeeded = page === shown.page || shown.value.status === 'ready'
        return <ChartPage {...{ data: data.of(range), isNeeded, charts, failed, range }} draw={children as DrawPage} />
      }}
    </SwipeablePager>
  )
}

type DrawPage = (data: unknown, range: BoundedDateRange) => ReactNode

interface ChartsProps {
  readonly data: Pick<ServerData<unknown>, 'reload'>
  readonly value: Loadable<unknown>
  readonly range: BoundedDateRange
  readonly charts: number
  readonly failed: string
  readonly draw: DrawPage
}

interface ChartPageProps<T> extends Omit<ChartsProps, 'value'> {
  readonly data: ServerData<T>
  readonly isNeeded: boolean
}

function ChartPage<T>({ data, isNeeded, ...props }: ChartPageProps<T>) {
  // Renders new data at low priority, since the user may be swiping.
  const value = useDeferredValue(useServerData(data, { isNeeded }))
  return <Charts {...props} value={value} data={data} />
}

const Charts = memo(
  ({ data, range, value, charts, failed, draw }: ChartsProps) => (
    <div className={styles.page}>
      <LoadableView
        value={value}
        skeleton={<ChartBlocks count={charts} />}
        failed={failed}
        onRetry={() => void data.reload()}
      >
        {loaded => draw(loaded, range)}
      </LoadableView>
    </div>
  ),
  // `pages.range` returns a new object each time. Each range has its own `data`.
  (previous, next) => previous.value === next.value && previous.draw === next.draw && previous.data === next.data,
)

function ChartBlocks({ count }: { readonly count: number }) {
  return (
    <ShaderProgressWidget>
      {Array.from({ length: count }, (_, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: blocks are all the same
        <div key={at} className={styles.block} />
      ))}
    </ShaderProgressWidget>
  )
}
