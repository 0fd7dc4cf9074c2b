import { Heart, Share2, SquareCheckBig, Tag, Trash2 } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { CloudGalleryUseCase } from '../../domain/gallery/cloud_gallery_use_case'
import type { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { countSelectedMedia } from '../../domain/gallery/gallery_selection'
import { useBackHandler, useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { IconButton } from '../../widgets/touch/button'
import { galleryTexts as texts } from './gallery_texts'
import { SelectionAppBar } from './selection_app_bar'
import { useAddTagsToSelectedPhotos } from './use_add_tags_to_selected_photos'
import { useSelectedMediaActions } from './use_selected_media_actions'

/**
 * Whether the user can select photos. False if loading has failed and only cached photos are shown, since these can't
 * be changed.
 */
export const useCanSelectPhotos = (gallery: GalleryBloc): boolean =>
  useObservableValue(
    gallery.imageLists,
    ({ status, data }) => Boolean(data?.items.length) && (status === 'loading' || data?.source === 'cloud'),
  )

/** A button that starts selection mode, for users who don't know that a long press on a photo does the same. */
export function StartPhotoSelectionButton({ gallery }: { readonly gallery: GalleryBloc }) {
  const canBegin = useCanSelectPhotos(gallery)
  return (
    <IconButton
      icon={SquareCheckBig}
      aria-label={texts.select}
      data-testid="gallery_page_select_all_disabled"
      disabled={!canBegin}
      onClick={() => gallery.selection.begin()}
    />
  )
}

/** Replaces the gallery's app bar in selection mode. */
export function GallerySelectionAppBar({ gallery }: { readonly gallery: GalleryBloc }) {
  const { selection } = gallery
  const analytics = useDependency(AnalyticsUseCase)
  const chosen = useObservableValue(selection.chosen)
  const { items = [], source } = useObservableValue(gallery.imageLists).data ?? {}
  const total = useObservableValue(gallery.total)
  const areCamerasKnown = useObservableValue(
    useDependency(CloudGalleryUseCase).devicesByCloudId,
    devices => devices !== undefined,
  )
  const { addFavorites, share, askToDelete } = useSelectedMediaActions(gallery)
  const addTags = useAddTagsToSelectedPhotos(gallery)
  const end = () => {
    analytics.track('Gallery_Select All_Cancel')
    selection.end()
  }
  useBackHandler(true, end)
  if (!chosen) return null

  const count = countSelectedMedia(chosen, items, total)
  const canAct = count > 0 && source === 'cloud' && areCamerasKnown
  const toggleAll = () => {
    if (!selection.isAll) analytics.track('Gallery_Select All')
    selection.toggleAll()
  }
  return (
    <SelectionAppBar
      count={count}
      total={Math.max(total ?? 0, items.length)}
      canChooseAll={source === 'cloud'}
      onToggleAll={toggleAll}
      onEnd={end}
    >
      <IconButton
        icon={Heart}
        aria-label={texts.addFavorite}
        data-testid="gallery_page_favorite"
        disabled={!canAct}
        onClick={() => void addFavorites()}
      />
      <IconButton
        icon={Share2}
        aria-label={texts.share}
        data-testid="gallery_page_share"
        disabled={!canAct}
        onClick={() => void share()}
      />
      <IconButton
        icon={Tag}
        aria-label={texts.addTags}
        data-testid="gallery_page_tags"
        disabled={!canAct}
        onClick={() => void addTags()}
      />
      <IconButton
        icon={Trash2}
        aria-label={texts.delete}
        data-testid="gallery_page_delete"
        disabled={!canAct}
        onClick={() => void askToDelete()}
      />
    </SelectionAppBar>
  )
}
