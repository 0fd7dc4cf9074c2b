import { Images, ListFilter, SearchX } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { defaultFilterKinds } from '../../models/gallery/available_filters'
import { FilterChipsWidget } from '../../widgets/filters/filter_chips'
import { useCanSaveFilters, useSaveFilter } from '../../widgets/filters/save_filter'
import { FloatingHeader } from '../../widgets/frames/floating_header'
import { PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { IconButton } from '../../widgets/touch/button'
import { galleryFilterRoute } from '../gallery_filter/gallery_filter_routes'
import { galleryTexts as texts } from './gallery_texts'

/** The filters for a gallery that shows only one camera. Filters by camera or group would be useless there. */
const kindsOfOneCamera = defaultFilterKinds.filter(kind => kind !== 'camera' && kind !== 'group')

function useOpenFilter() {
  const router = useRouter()
  const gallery = useDependency(GalleryBloc)
  const isOfOneCamera = useDependency(FilterBloc).defaultFilter.cameras.length > 0
  const filters = isOfOneCamera ? kindsOfOneCamera : defaultFilterKinds
  return (initialTab?: 'saved') =>
    void router.push(galleryFilterRoute, {
      source: 'gallery',
      filters,
      matchCount: gallery.total,
      ...(initialTab && { initialTab }),
    })
}

export function FilterButton() {
  const analytics = useDependency(AnalyticsUseCase)
  const open = useOpenFilter()
  const tap = () => {
    analytics.track('Gallery_Filters')
    open()
  }
  return (
    <IconButton
      icon={ListFilter}
      {...getTestIdAttributes('gallery_page_filter')}
      aria-label={texts.filter}
      onClick={tap}
    />
  )
}

/**
 * Chips that show how the gallery is filtered. They disappear while the user scrolls down, and reappear when the user
 * scrolls up.
 */
export function GalleryFilterChips({ isInert }: { readonly isInert: boolean }) {
  const filters = useDependency(FilterBloc)
  const open = useOpenFilter()
  const save = useSaveFilter()
  const hasSaved = useCanSaveFilters() && filters.defaultFilter.cameras.length === 0
  const bookmark = async () => {
    const preset = await save(filters.appliedFilter.value.filter, 'Gallery Save_Filter')
    if (!preset) return
    filters.applySavedPreset(preset)
    open('saved')
  }
  return (
    <FloatingHeader isInert={isInert}>
      <FilterChipsWidget filters={filters} source="gallery" onBookmark={hasSaved ? () => void bookmark() : undefined} />
    </FloatingHeader>
  )
}

/** Shown instead of the grid if there are no photos. */
export function EmptyGalleryPlaceholder() {
  const filters = useDependency(FilterBloc)
  const isFiltered = useObservableValue(filters.appliedFilter, () => filters.isFilterApplied)
  if (!isFiltered) {
    return <PlaceholderWidget title={texts.emptyTitle} message={texts.emptyHint} image={Images} ignoreConnectivity />
  }
  return (
    <PlaceholderWidget
      title={texts.nothingFoundTitle}
      message={texts.nothingFoundHint}
      image={SearchX}
      action={{ label: texts.clearFilter, onTap: () => filters.clearFilters() }}
      ignoreConnectivity
    />
  )
}
