import { memo, type ReactNode, useDeferredValue, useEffect } from 'react'
import { createLoadingState, type Loadable, useObservableValue } from '../../kernel/state'
import { usePageVisibleEffect } from '../../kernel/use_page_visible_effect'
import { useTimeDependentValue } from '../../kernel/use_time_dependent_value'
import type { BoundedDateRange } from '../../utils/calendar_periods'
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

/** Pager with the charts of one period on each page. Older periods are on the left. */
export function ChartPager<T>({ bloc, charts, failed, children }: ChartPagerProps<T>) {
  const pages = useObservableValue(bloc.pages)
  const results = useObservableValue(bloc.results)
  const today = useTimeDependentValue(bloc.today)
  // When the user returns to the app, old data is reloaded, and a new day gets its own page.
  usePageVisibleEffect(() => bloc.refresh(), today)
  useEffect(() => {
    const subscription = bloc.pager.position.subscribe(() => bloc.onScroll())
    return () => subscription.unsubscribe()
  }, [bloc])
  return (
    <SwipeablePager controller={bloc.pager} count={pages.lastPage + 1} next="left">
      {page => {
        const range = pages.range(page)
        const value = results.get(range.key) ?? notLoaded
        return <ChartPage {...{ bloc, value, charts, failed, range }} draw={children as DrawPage} />
      }}
    </SwipeablePager>
  )
}

const notLoaded = createLoadingState()

type DrawPage = (data: unknown, range: BoundedDateRange) => ReactNode

interface ChartPageProps {
  readonly bloc: Pick<CalendarBloc<unknown>, 'load'>
  readonly range: BoundedDateRange
  readonly value: Loadable<unknown>
  readonly charts: number
  readonly failed: string
  readonly draw: DrawPage
}

const ChartPage = memo(
  ({ bloc, range, value, charts, failed, draw }: ChartPageProps) => {
    // Renders new data at low priority, since the user may be swiping.
    const shown = useDeferredValue(value)
    return (
      <div className={styles.page}>
        <LoadableView
          value={shown}
          skeleton={<ChartBlocks count={charts} />}
          failed={failed}
          onRetry={() => void bloc.load()}
        >
          {data => draw(data, range)}
        </LoadableView>
      </div>
    )
  },
  // `pages.range` returns a new object each time, so ranges are compared by key.
  (previous, next) =>
    previous.value === next.value && previous.draw === next.draw && previous.range.key === next.range.key,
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
