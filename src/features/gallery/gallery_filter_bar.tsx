import { Images, ListFilter, SearchX } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { marked } from '../../kernel/labels'
import { useInstance, useRouter } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { defaultFilterKinds } from '../../models/gallery/filter_kinds'
import { FilterChipsWidget } from '../../widgets/filters/filter_chips'
import { useAreFiltersSaved, useSaveFilter } from '../../widgets/filters/save_filter'
import { FloatingHeader } from '../../widgets/frames/floating_header'
import { PlaceholderWidget } from '../../widgets/states/state_views'
import { IconButton } from '../../widgets/touch/button'
import { filterRoute } from '../gallery_filter/gallery_filter_routes'
import { galleryTexts as texts } from './gallery_texts'

/** One camera's own gallery can't be filtered by cameras. */
const kindsOfOneCamera = defaultFilterKinds.filter(kind => kind !== 'camera' && kind !== 'group')

/** Opens the filter page for the gallery it stands in. */
function useOpenFilter() {
  const router = useRouter()
  const gallery = useInstance(GalleryBloc)
  const isOfOneCamera = useInstance(FilterBloc).unfiltered.cameras.length > 0
  const filters = isOfOneCamera ? kindsOfOneCamera : defaultFilterKinds
  return (initialTab?: 'saved') =>
    void router.push(filterRoute, {
      source: 'gallery',
      filters,
      matching: gallery.total,
      ...(initialTab && { initialTab }),
    })
}

export function FilterButton() {
  const analytics = useInstance(AnalyticsUseCase)
  const open = useOpenFilter()
  const tap = () => {
    analytics.track('Gallery_Filters')
    open()
  }
  return <IconButton icon={ListFilter} {...marked('gallery_page_filter')} aria-label={texts.filter} onClick={tap} />
}

/** What the gallery is filtered by. It makes room for the photos while the user scrolls on, and is back with the first step back. */
export function GalleryFilterChips({ isInert }: { readonly isInert: boolean }) {
  const filters = useInstance(FilterBloc)
  const open = useOpenFilter()
  const save = useSaveFilter()
  const hasSaved = useAreFiltersSaved() && filters.unfiltered.cameras.length === 0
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

/** Stands in the place of the photos when there are none. */
export function NothingFound() {
  const filters = useInstance(FilterBloc)
  const isFiltered = useValue(filters.appliedFilter, () => filters.isFilterApplied)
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
