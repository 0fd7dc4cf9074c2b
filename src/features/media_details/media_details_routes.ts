import { defineRoute } from '../../kernel/route'
import type { ColorizationType } from '../../models/gallery/colorization'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'

/** Where to start in the gallery's list. `position` is used if the list doesn't contain `guid`. */
export interface MediaDetailsArgs {
  readonly position: number
  readonly guid?: string
}

/**
 * The page for a photo or video in a gallery. The user can swipe through the gallery's list. When they return, the
 * gallery has scrolled to the last item that they viewed.
 */
export const mediaDetailsRoute = defineRoute<MediaDetailsArgs>(
  './media_details',
  () => import('./media_details_page'),
  {
    enter: 'fade',
  },
)

/** A single item, opened by a link. It doesn't belong to a gallery's list. */
export interface MediaFromLinkPageArgs extends MediaDetailsArgs {
  readonly item: GalleryItemModel
}

export const mediaFromLinkRoute = defineRoute<MediaFromLinkPageArgs>(
  '/home/linked_media',
  () => import('./media_from_link_page'),
  {
    enter: 'fade',
  },
)

export interface PanoramicPageArgs {
  readonly item: GalleryItemModel
  readonly version: ColorizationType
}

/** A panorama in full screen, with its parts side by side. Opened from the page of a single item. */
export const fullScreenPanoramaRoute = defineRoute<PanoramicPageArgs>('./panoramic', () => import('./panoramic_page'), {
  enter: 'fade',
})
