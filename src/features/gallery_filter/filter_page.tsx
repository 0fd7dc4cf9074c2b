/*
 * Renders the filter page around the `FilterBloc` of the page that opened it. The observed
 * `appliedFilter` flows down into the rows, and each row hands a changed copy back to
 * `applyFilter`, so there is no draft and nothing to return on close. The shown tab is the only
 * state kept here. Resetting, saving and the saved filters act on the same bloc, which is why the
 * app bar buttons take their disabled state from it. Tabs exist only where saved filters are
 * allowed; elsewhere the rows fill the page alone.
 */
import { Bookmark, RotateCcw } from 'lucide-react'
import { useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { useDependency } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { type ObservableValue, useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { defaultFilterKinds } from '../../models/gallery/available_filters'
import type { FilterModel } from '../../models/gallery/filter_model'
import { useCanSaveFilters, useSaveFilter } from '../../widgets/filters/save_filter'
import { AppBarButton } from '../../widgets/frames/app_bar'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { PageTabs } from '../../widgets/frames/page_tabs'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import { Button } from '../../widgets/touch/button'
import { FilterSections } from './filter_sections'
import type { GalleryFilterPageArgs } from './gallery_filter_routes'
import { galleryFilterTexts as texts } from './gallery_filter_texts'
import { SavedFiltersTab } from './saved_filters_tab'

/**
 * Lets the user edit the filter of another page, for example the gallery. Each change applies at once, so the other
 * page is up to date when this one closes.
 */
export default function FilterPage({ argument, close }: PageProps<GalleryFilterPageArgs>) {
  const { source, filters: kinds = defaultFilterKinds, creationDate, initialTab = 'filters', matchCount } = argument
  const filters = useDependency(FilterBloc)
  const { filter, preset } = useObservableValue(filters.appliedFilter)
  const analytics = useDependency(AnalyticsUseCase)
  const save = useSaveFilter()
  // Saved filters can contain other cameras, so they aren't shown in the gallery of a single camera.
  const hasSaved = useCanSaveFilters() && source !== 'cameraMap' && filters.defaultFilter.cameras.length === 0
  // The requested tab is only the starting value; later switches live in this state. Where saved
  // filters aren't offered, a request for 'saved' becomes 'filters', for example with the source
  // 'cameraMap'.
  const [tab, setTab] = useState(hasSaved ? initialTab : 'filters')

  const trackBack = () => {
    // The gallery sends no event here. The heat map's name covers the one source left after
    // 'gallery' and 'tracker', which is 'cameraMap'.
    if (source !== 'gallery') analytics.track(source === 'tracker' ? 'Map Filter_Back' : 'Heat Map_Filter_Back')
  }
  useBackNavigationAnalytics(trackBack)
  // The bottom button closes the page without a back gesture, so it reports the event itself
  // before closing.
  const leave = () => {
    trackBack()
    close()
  }

  const reset = () => {
    const names = {
      gallery: 'Gallery Filters - Reset',
      tracker: 'Map Filters - Reset',
      cameraMap: 'Heat Map_Filter_Reset all',
    }
    analytics.track(names[source])
    filters.clearFilters()
  }
  const saveFilter = async (toSave: FilterModel) => {
    // A falsy result means that there is no saved preset to apply, so the filter and the tab stay
    // as they are. Otherwise the preset is applied first, and then the tab that lists the saved
    // filters opens.
    const saved = await save(toSave)
    if (!saved) return
    filters.applySavedPreset(saved)
    setTab('saved')
  }
  const sections = (
    <FilterSections
      kinds={kinds}
      filter={filter}
      source={source}
      creationDate={creationDate}
      onChange={changed => filters.applyFilter(changed)}
    />
  )
  return (
    <PageFrame
      title={texts.filter}
      banner={<ModeBanner />}
      content={hasSaved ? 'fills' : 'scrolls'}
      actions={
        <>
          <AppBarButton
            icon={RotateCcw}
            label={texts.filterResetAll}
            isDisabled={!filters.isFilterApplied}
            onTap={reset}
          />
          {hasSaved && (
            <AppBarButton
              icon={Bookmark}
              label={texts.saveFilterPreset}
              isDisabled={!filters.isFilterApplied || preset !== undefined}
              testId="save_filter"
              onTap={() => void saveFilter(filter)}
            />
          )}
        </>
      }
      bottom={
        <Button look="filled" {...getTestIdAttributes('show_filtered')} onClick={leave}>
          {matchCount ? <Matching count={matchCount} hasOnlyVideos={filter.onlyVideo} /> : texts.showIn[source]}
        </Button>
      }
    >
      {hasSaved ? (
        <PageTabs
          tabs={[
            { key: 'filters', title: texts.choose, content: sections },
            {
              key: 'saved',
              title: texts.savedFilters,
              content: <SavedFiltersTab filters={filters} source={source} onApplied={() => close()} />,
            },
          ]}
          shown={tab}
          onShow={setTab}
        />
      ) : (
        sections
      )}
    </PageFrame>
  )
}

interface MatchingProps {
  readonly count: ObservableValue<number | undefined>
  readonly hasOnlyVideos: boolean
}

/** The label of the button that closes the filter page. Says how many photos and videos match the filter. */
function Matching({ count, hasOnlyVideos }: MatchingProps) {
  const matches = useObservableValue(count)
  // Undefined and 0 differ: an undefined count gives the general text, while 0 says that nothing
  // matches. With `hasOnlyVideos`, a count of 12 is passed on as 12 matches and 12 videos.
  // Otherwise `videos` stays undefined, because the split isn't known here.
  if (matches === undefined) return texts.showIn.gallery
  return matches === 0
    ? texts.showNone
    : texts.showMatching({ count: matches, videos: hasOnlyVideos ? matches : undefined })
}
