import { ListFilter } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { GalleryFilter } from '../../domain/gallery/gallery_filter'
import { Feedback } from '../../kernel/feedback'
import { useInstance, useOnOpen, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { Scope } from '../../kernel/scope'
import { useValue } from '../../kernel/state'
import { testAttributes } from '../../kernel/test_attributes'
import { trackerFilterKinds, withoutAiDetection } from '../../models/gallery/filter_kinds'
import { initialFilter } from '../../models/gallery/filter_model'
import text from '../../theme/text.module.css'
import { periodTitle } from '../../utils/period_labels'
import { groupThousands } from '../../utils/text'
import { ChartPages } from '../../widgets/charts/chart_pages'
import { PeriodHeader } from '../../widgets/charts/period_header'
import { FilterChipsWidget } from '../../widgets/filters/filter_chips'
import { useCanSaveFilters, useSaveFilter } from '../../widgets/filters/save_filter'
import { BarAction } from '../../widgets/frames/app_bar'
import { ModeBanner } from '../../widgets/frames/mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackEvent } from '../../widgets/frames/use_back_event'
import { OverviewIcon } from '../../widgets/icons/assets/tracker'
import { nearestPageIndex } from '../../widgets/pager/page_controller'
import { filterRoute } from '../gallery_filter/gallery_filter_routes'
import { countedProperties, type PhotoCounts } from './photo_counts'
import { TrackerBloc } from './tracker_bloc'
import { trackerClosingEventNames, trackerPeriodEventNames, trackerViewEventName } from './tracker_events'
import styles from './tracker_page.module.css'
import { TrackerSections } from './tracker_sections'
import { TrackerTip } from './tracker_tip'
import { type TrackerArgument, trackerOverviewRoute } from './trackers_routes'
import { trackersTexts as texts } from './trackers_texts'

/**
 * Creates the tracker's own filter. It starts as a copy of the heat map's filter if the tracker was opened there, otherwise
 * of the gallery's.
 */
export function bindPageInstances(scope: Scope, argument: TrackerArgument | undefined): void {
  const { filter, preset } = argument ? { filter: argument.filter } : scope.get(GalleryFilter).applied
  scope.bind(FilterBloc, get => {
    const filters = FilterBloc.of(() => initialFilter)(get)
    if (preset) filters.applySavedPreset(preset)
    else filters.applyFilter(withoutAiDetection(filter))
    return filters
  })
  scope.bind(TrackerBloc, TrackerBloc.make)
  const analytics = scope.get(AnalyticsUseCase)
  if (!argument) analytics.track(trackerViewEventName)
  void analytics.trackForPush('event_tracker')
}

/** Charts of how many photos were taken by time, direction and weather. */
export default function TrackerPage({ argument }: PageProps<TrackerArgument | undefined>) {
  const bloc = useInstance(TrackerBloc)
  const analytics = useInstance(AnalyticsUseCase)
  const filters = useInstance(FilterBloc)
  const openFilter = useOpenFilter()
  const openOverview = useOpenOverview()
  useOnOpen(() => void bloc.load())
  useBackEvent(trackerClosingEventNames[argument?.of ?? 'map'])
  const track = (event: string, properties = {}) => {
    const { type } = bloc.calendar.pages.value
    const isFiltered = filters.isFilterApplied ? 'Yes' : 'No'
    analytics.track(`${trackerPeriodEventNames[type]}${event}`, { ...properties, 'Filter Applied': isFiltered })
  }
  const onDatePicked = (day: Temporal.PlainDate | undefined) => {
    const pages = bloc.calendar.pages.value
    if (!day) return analytics.track(`${trackerPeriodEventNames[pages.type]}_date change_cancel`)
    track('_date changed', { 'Selected Date': periodTitle(pages.type, pages.range(bloc.pager.page)) })
  }
  return (
    <PageFrame
      title={texts.title}
      banner={<ModeBanner />}
      actions={
        <>
          <BarAction icon={OverviewIcon} label={texts.overview} onTap={() => void openOverview()} />
          <BarAction
            icon={ListFilter}
            label={texts.filter}
            onTap={() => {
              analytics.track('Map Filter')
              openFilter()
            }}
          />
        </>
      }
    >
      <div className={styles.head}>
        <PeriodHeader
          bloc={bloc.calendar}
          controller={bloc.pager}
          onTypeChanged={() => track('')}
          onDatePicked={onDatePicked}
        />
        <Total />
        <Chips onSaved={() => openFilter('saved')} />
      </div>
      <TrackerTip />
      <ChartPages bloc={bloc.calendar} controller={bloc.pager} charts={countedProperties.length} failed={texts.failed}>
        {draw}
      </ChartPages>
    </PageFrame>
  )
}

const draw = (counts: PhotoCounts) => <TrackerSections counts={counts} />

function Total() {
  const { calendar, pager } = useInstance(TrackerBloc)
  const page = useValue(pager.position, nearestPageIndex)
  const { key } = useValue(calendar.pages).range(page)
  const total = useValue(calendar.results).get(key)?.data?.total
  return (
    <p className={`${styles.total} ${text.titleMedium}`} aria-live="polite" {...testAttributes('tracker_total')}>
      {total === undefined ? '\u00a0' : texts.total(groupThousands(total))}
    </p>
  )
}

function Chips({ onSaved }: { readonly onSaved: () => void }) {
  const filters = useInstance(FilterBloc)
  const save = useSaveFilter()
  const areSaved = useCanSaveFilters()
  const bookmark = async () => {
    const preset = await save(filters.appliedFilter.value.filter, 'Gallery Save_Filter')
    if (!preset) return
    filters.applySavedPreset(preset)
    onSaved()
  }
  return (
    <FilterChipsWidget filters={filters} source="tracker" onBookmark={areSaved ? () => void bookmark() : undefined} />
  )
}

function useOpenFilter() {
  const router = useRouter()
  const bloc = useInstance(TrackerBloc)
  return (initialTab?: 'saved') =>
    void router.push(filterRoute, {
      source: 'tracker',
      filters: trackerFilterKinds,
      creationDate: bloc.firstDay,
      ...(initialTab && { initialTab }),
    })
}

function useOpenOverview(): () => Promise<void> {
  const { calendar, pager } = useInstance(TrackerBloc)
  const analytics = useInstance(AnalyticsUseCase)
  const feedback = useInstance(Feedback)
  const router = useRouter()
  return async () => {
    analytics.track(`${trackerViewEventName}_Overview`)
    try {
      const counts = await feedback.whileLoading(calendar.load(pager.page))
      if (counts) void router.push(trackerOverviewRoute, counts)
      else feedback.showMessage(texts.overviewFailed, { type: 'error' })
    } catch (error) {
      feedback.showFailure(error, texts.overviewFailed)
    }
  }
}
