import { ListFilter } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { FilterOfGalleryTab } from '../../domain/gallery/filter_of_gallery_tab'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useOnPageOpen, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { DependencyScope } from '../../kernel/scope'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import { trackerFilterKinds, withoutAiDetection } from '../../models/gallery/heat_map_and_chart_filters'
import text from '../../theme/text.module.css'
import { formatCalendarPeriodWithYear } from '../../utils/chart_period_labels'
import { addThousandsSeparators } from '../../utils/text'
import { ChartPager, useShownPeriod } from '../../widgets/charts/chart_pager'
import { ChartPeriodSelector } from '../../widgets/charts/chart_period_selector'
import { FilterChipsWidget } from '../../widgets/filters/filter_chips'
import { useCanSaveFilters, useSaveFilter } from '../../widgets/filters/save_filter'
import { AppBarButton } from '../../widgets/frames/app_bar'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import { OverviewIcon } from '../../widgets/icons/assets/tracker'
import { galleryFilterRoute } from '../gallery_filter/gallery_filter_routes'
import {
  photoCountTrackerClosedEventNames,
  photoCountTrackerEventNamesByPeriod,
  photoCountTrackerOpenedEventName,
} from './photo_count_chart_event_names'
import { PhotoCountChartList } from './photo_count_chart_list'
import { type PhotoCountTrackerPageArgs, photoCountTrackerOverviewRoute } from './photo_count_tracker_routes'
import { photoCountTrackerTexts as texts } from './photo_count_tracker_texts'
import { PhotoCountTrackerTip } from './photo_count_tracker_tip'
import { type PhotoCountsForCharts, photoCountChartKinds } from './photo_counts'
import { TrackerBloc } from './tracker_bloc'
import styles from './tracker_page.module.css'

/**
 * Creates the page's own filter. It's a copy of the heat map's filter if the user comes from the heat map, otherwise
 * of the gallery's filter.
 */
export function registerPageDependencies(
  scope: DependencyScope,
  argument: PhotoCountTrackerPageArgs | undefined,
): void {
  const { filter, preset } = argument ? { filter: argument.filter } : scope.get(FilterOfGalleryTab).applied
  scope.bind(FilterBloc, get => {
    const filters = FilterBloc.of(() => unrestrictedGalleryFilter)(get)
    if (preset) filters.applySavedPreset(preset)
    else filters.applyFilter(withoutAiDetection(filter))
    return filters
  })
  scope.bind(TrackerBloc, TrackerBloc.make)
  const analytics = scope.get(AnalyticsUseCase)
  if (!argument) analytics.track(photoCountTrackerOpenedEventName)
  void analytics.trackForPush('event_tracker')
}

/** Charts of how many photos were taken by time, direction and weather. */
export default function TrackerPage({ argument }: PageProps<PhotoCountTrackerPageArgs | undefined>) {
  const bloc = useDependency(TrackerBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const filters = useDependency(FilterBloc)
  const openFilter = useOpenFilter()
  const openOverview = useOpenOverview()
  useOnPageOpen(() => void bloc.load())
  useBackNavigationAnalytics(photoCountTrackerClosedEventNames[argument?.of ?? 'map'])
  const track = (event: string, properties = {}) => {
    const { type } = bloc.calendar.pages.value
    const isFiltered = filters.isFilterApplied ? 'Yes' : 'No'
    analytics.track(`${photoCountTrackerEventNamesByPeriod[type]}${event}`, {
      ...properties,
      'Filter Applied': isFiltered,
    })
  }
  const onDatePicked = (day: Temporal.PlainDate | undefined) => {
    const pages = bloc.calendar.pages.value
    if (!day) return analytics.track(`${photoCountTrackerEventNamesByPeriod[pages.type]}_date change_cancel`)
    track('_date changed', {
      'Selected Date': formatCalendarPeriodWithYear(pages.type, pages.range(bloc.calendar.pager.page)),
    })
  }
  return (
    <PageFrame
      title={texts.title}
      banner={<ModeBanner />}
      actions={
        <>
          <AppBarButton icon={OverviewIcon} label={texts.overview} onTap={() => void openOverview()} />
          <AppBarButton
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
        <ChartPeriodSelector bloc={bloc.calendar} onTypeChanged={() => track('')} onDatePicked={onDatePicked} />
        <Total />
        <Chips onSaved={() => openFilter('saved')} />
      </div>
      <PhotoCountTrackerTip />
      <ChartPager bloc={bloc.calendar} charts={photoCountChartKinds.length} failed={texts.failed}>
        {draw}
      </ChartPager>
    </PageFrame>
  )
}

const draw = (counts: PhotoCountsForCharts) => <PhotoCountChartList counts={counts} />

function Total() {
  const { calendar } = useDependency(TrackerBloc)
  const total = useShownPeriod(calendar).value.data?.total
  return (
    <p className={`${styles.total} ${text.titleMedium}`} aria-live="polite" {...getTestIdAttributes('tracker_total')}>
      {total === undefined ? '\u00a0' : texts.total(addThousandsSeparators(total))}
    </p>
  )
}

function Chips({ onSaved }: { readonly onSaved: () => void }) {
  const filters = useDependency(FilterBloc)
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
  const bloc = useDependency(TrackerBloc)
  return (initialTab?: 'saved') =>
    void router.push(galleryFilterRoute, {
      source: 'tracker',
      filters: trackerFilterKinds,
      creationDate: bloc.firstDay,
      ...(initialTab && { initialTab }),
    })
}

function useOpenOverview(): () => Promise<void> {
  const { calendar } = useDependency(TrackerBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  const router = useRouter()
  return async () => {
    analytics.track(`${photoCountTrackerOpenedEventName}_Overview`)
    try {
      const counts = await feedback.whileLoading(calendar.load())
      if (counts.status === 'ready') void router.push(photoCountTrackerOverviewRoute, counts.data)
      else feedback.showMessage(texts.overviewFailed, { type: 'error' })
    } catch (error) {
      feedback.showFailure(error, texts.overviewFailed)
    }
  }
}
