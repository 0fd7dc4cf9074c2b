import { route } from '../../kernel/route'
import type { FilterCamera, FilterModel } from '../../models/gallery/filter_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'

/** The tab with the media of all cameras. Given a camera, it begins with what that one saw. */
export interface GalleryArgument {
  readonly camera: FilterCamera
}

export const galleryRoute = route<GalleryArgument | undefined>('/home/gallery/', () => import('./gallery_page'), {
  enter: 'none',
  tabOf: '/home',
})

/** What was deleted lately: to bring it back, or to delete it for good. */
export interface TrashArgument {
  readonly from: 'gallery' | 'account'
}

export const trashRoute = route<TrashArgument>('/home/trash-media', () => import('./trash_page'))

/** The gallery of one camera, opened from its card. It has a list of its own. */
export interface InnerGalleryArgument {
  readonly camera: FilterCamera
  /** What it was counted by on the map: the same photos must be there. Nothing shows all. */
  readonly filter?: FilterModel
  /** A large photo was tapped. */
  readonly beginsLarge?: boolean
  /** A notification has led here. */
  readonly isPushed?: boolean
}

export const innerGalleryRoute = route<InnerGalleryArgument>(
  '/home/inner_gallery/',
  () => import('./inner_gallery_page'),
)

export interface GalleryPickerArgument {
  /** Has the one that the user has tapped, and the way to close the gallery once that is the right one. */
  readonly onPick: (item: GalleryItemModel, done: () => void) => void
}

/** All photos, to choose one for something else. It has a list and a filter of its own. */
export const galleryPickerRoute = route<GalleryPickerArgument, 'picked'>(
  '/gallery_picker/',
  () => import('./gallery_picker_page'),
)
