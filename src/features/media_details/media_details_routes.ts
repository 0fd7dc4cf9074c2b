import { route } from '../../kernel/route'
import type { ColorizationType } from '../../models/gallery/colorization'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'

/** Where in the gallery's list to begin: the place that was tapped, or the photo itself when the caller knows it. */
export interface MediaDetailsArgs {
  readonly position: number
  readonly guid?: string
}

/** Opened from a gallery, whose list it shows and whose place it moves. */
export const mediaDetailsRoute = route<MediaDetailsArgs>('./media_details', () => import('./media_details_page'), {
  enter: 'fade',
})

/** One item by itself, from a link: it isn't in any list that the user has looked at. */
export interface LinkedMediaArgs extends MediaDetailsArgs {
  readonly item: GalleryItemModel
}

export const linkedMediaRoute = route<LinkedMediaArgs>('/home/linked_media', () => import('./linked_media_page'), {
  enter: 'fade',
})

export interface PanoramicPageArgs {
  readonly item: GalleryItemModel
  readonly version: ColorizationType
}

/** All parts of a panorama side by side, over the whole screen. Opened from the view of a single item. */
export const panoramicRoute = route<PanoramicPageArgs>('./panoramic', () => import('./panoramic_page'), {
  enter: 'fade',
})
