import { route } from '../../kernel/route'
import type { FilterCamera, FilterModel } from '../../models/gallery/filter_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'

/** The gallery tab, with the media of all cameras. With an argument, it is filtered by this camera at first. */
export interface GalleryArgument {
  readonly camera: FilterCamera
}

export const galleryRoute = route<GalleryArgument | undefined>('/home/gallery/', () => import('./gallery_page'), {
  enter: 'none',
  shellPath: '/home',
})

/** The trash: recently deleted media, to be restored or deleted permanently. */
export interface TrashArgument {
  readonly from: 'gallery' | 'account'
}

export const trashRoute = route<TrashArgument>('/home/trash-media', () => import('./trash_page'))

/** The gallery of one camera, opened from its device card. It has its own list. */
export interface InnerGalleryArgument {
  readonly camera: FilterCamera
  /**
   * The filter that the map has counted the photos by, so that the gallery shows the same ones. Without it, all are shown.
   */
  readonly filter?: FilterModel
  /** Shows large tiles at first, because the user has tapped a large photo. */
  readonly startsWithLargeTiles?: boolean
  /** Set if a notification has opened the page. The badge on the app's icon isn't cleared then. */
  readonly isPushed?: boolean
}

export const innerGalleryRoute = route<InnerGalleryArgument>(
  '/home/inner_gallery/',
  () => import('./inner_gallery_page'),
)

export interface GalleryPickerArgument {
  /** Called with the item that the user has tapped. Call `done` to close the gallery if the item is accepted. */
  readonly onPick: (item: GalleryItemModel, done: () => void) => void
}

/** Lets the user choose a photo, for example as an avatar. It has its own list and filter. */
export const galleryPickerRoute = route<GalleryPickerArgument, 'picked'>(
  '/gallery_picker/',
  () => import('./gallery_picker_page'),
)
