import { useLayoutEffect, useState } from 'react'
import * as z from 'zod/mini'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { defineUserPreference, useStoredPreference } from '../../storage/preference_store'
import { useShownPeriod } from '../../widgets/charts/chart_pager'
import { HintBox } from '../../widgets/fields/hint_box'
import { photoCountTrackerTexts as texts } from './photo_count_tracker_texts'
import { TrackerBloc } from './tracker_bloc'

/** The tip about the charts that is shown next. Each tip is only shown once. */
const trackerTip = defineUserPreference('tracker_tip_state', z.enum(['tapByGraph', 'tapByTable', 'none']), 'tapByGraph')

/**
 * Explains above the charts that a tap on a chart shows its numbers. The tip disappears when the user goes to another
 * period. If a period has no photos, a note says so instead.
 */
export function PhotoCountTrackerTip() {
  const { calendar, tables } = useDependency(TrackerBloc)
  const filters = useDependency(FilterBloc)
  const { page, range, value } = useShownPeriod(calendar)
  const lastPage = useObservableValue(calendar.pages, pages => pages.lastPage)
  const { key } = range
  const total = value.data?.total
  const hasTable = useObservableValue(tables, ({ size }) => size > 0)
  const [next, setNext] = useStoredPreference(trackerTip)
  const [shownTip, setShownTip] = useState<{ readonly tip: 'graph' | 'table'; readonly key: string }>()

  useLayoutEffect(() => {
    if (!total || next === 'none') return
    if (hasTable) {
      setShownTip({ tip: 'table', key })
      setNext('none')
    } else if (next === 'tapByGraph') {
      setShownTip({ tip: 'graph', key })
      setNext('tapByTable')
    }
  }, [total, next, hasTable, key, setNext])

  if (total === 0) {
    const hint = filters.isFilterApplied ? texts.emptyFiltered : texts.empty
    return <HintBox hint={page < lastPage ? `${hint} ${texts.older}` : hint} />
  }
  const isVisible = shownTip?.key === key && (shownTip.tip === 'graph' || hasTable)
  return isVisible && <HintBox hint={texts.tips[shownTip.tip]} />
}
