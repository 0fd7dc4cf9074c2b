import { memo, type ReactNode, useDeferredValue, useEffect } from 'react'
import { type Loadable, loading, useValue } from '../../kernel/state'
import { useClock } from '../../kernel/use_clock'
import { useVisits } from '../../kernel/use_visits'
import type { BoundedDateRange } from '../../utils/periods'
import type { PageController } from '../drawn/page_controller'
import { Pages } from '../drawn/pages'
import { LoadableView } from '../states/loadable_view'
import { ShaderProgressWidget } from '../states/state_views'
import type { CalendarBloc } from './calendar_bloc'
import styles from './chart_pages.module.css'

interface ChartPagesProps<T> {
  readonly bloc: CalendarBloc<T>
  /** Shared with the `PeriodHeader`. */
  readonly controller: PageController
  /** How many charts a page has, for the blocks in their places. */
  readonly charts: number
  /** What didn’t load, in a few words: "The weather didn’t load". */
  readonly failed: string
  /** The charts of one period. A function that stays the same spares pages that haven’t changed. */
  readonly children: (data: T, range: BoundedDateRange) => ReactNode
}

/** Charts of one period beside those of the others, the older ones on the left. */
export function ChartPages<T>({ bloc, controller, charts, failed, children }: ChartPagesProps<T>) {
  const pages = useValue(bloc.pages)
  const results = useValue(bloc.results)
  const today = useClock(bloc.today)
  // A new day has a page of its own.
  useVisits(() => {
    const page = bloc.renew(controller.page)
    if (page !== controller.page) controller.jumpTo(page)
  }, today)
  useEffect(() => {
    const moves = controller.position.subscribe(position => bloc.onScroll(position))
    return () => moves.unsubscribe()
  }, [bloc, controller])
  return (
    <Pages controller={controller} count={pages.lastPage + 1} next="left">
      {page => {
        const range = pages.range(page)
        const value = results.get(range.key) ?? notAsked
        return <ChartPage {...{ bloc, page, value, charts, failed, range }} draw={children as DrawPage} />
      }}
    </Pages>
  )
}

const notAsked = loading()

type DrawPage = (data: unknown, range: BoundedDateRange) => ReactNode

interface ChartPageProps {
  readonly bloc: Pick<CalendarBloc<unknown>, 'load'>
  readonly page: number
  readonly range: BoundedDateRange
  readonly value: Loadable<unknown>
  readonly charts: number
  readonly failed: string
  readonly draw: DrawPage
}

const ChartPage = memo(
  ({ bloc, page, range, value, charts, failed, draw }: ChartPageProps) => {
    // What comes is drawn bit by bit: a finger may be turning the page.
    const shown = useDeferredValue(value)
    return (
      <div className={styles.page}>
        <LoadableView
          value={shown}
          skeleton={<ChartBlocks count={charts} />}
          failed={failed}
          onRetry={() => void bloc.load(page)}
        >
          {data => draw(data, range)}
        </LoadableView>
      </div>
    )
  },
  // Ranges are made anew whenever they are asked for.
  (former, next) =>
    former.value === next.value &&
    former.draw === next.draw &&
    former.page === next.page &&
    former.range.key === next.range.key,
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
