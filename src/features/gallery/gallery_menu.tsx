/*
 * Offers the gallery's actions behind one button, choosing on each render between a popup menu and
 * a plain selection button. An entry either starts selection mode on the given bloc or pushes the
 * trash page.
 */
import { EllipsisVertical } from 'lucide-react'
import { useFeatureFlag } from '../../diagnostics/feature_flags/use_feature_flag'
import type { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import { useRouter } from '../../kernel/page_context'
import { Menu, MenuItem } from '../../widgets/frames/menu'
import { IconButton } from '../../widgets/touch/button'
import { trashRoute } from './gallery_routes'
import { galleryTexts as texts } from './gallery_texts'
import { StartPhotoSelectionButton, useCanSelectPhotos } from './selection_bar'

/**
 * The gallery's menu, with "select" and the trash. If the trash is disabled (feature flag), shows a "select" button
 * instead.
 */
export function GalleryMenu({ gallery }: { readonly gallery: GalleryBloc }) {
  const router = useRouter()
  // Hides just the "select" entry: the menu still opens with the trash entry when this is false.
  const canSelect = useCanSelectPhotos(gallery)
  const hasTrash = useFeatureFlag('deletedMedia')
  // Must stay below the hooks, since React needs them called in the same order on every render,
  // even when the flag changes.
  if (!hasTrash) return <StartPhotoSelectionButton gallery={gallery} />
  return (
    <Menu button={<IconButton icon={EllipsisVertical} aria-label={texts.more} data-testid="gallery_page_menu" />}>
      {canSelect && <MenuItem label={texts.select} onChoose={() => gallery.selection.begin()} />}
      <MenuItem
        label={texts.galleryMenuDeletedMedia}
        onChoose={() => void router.push(trashRoute, { from: 'gallery' })}
      />
    </Menu>
  )
}
