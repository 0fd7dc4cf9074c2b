import { defineRoute } from '../../kernel/route'
import type { CameraInGalleryFilter, FilterModel } from '../../models/gallery/filter_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'

/** Arguments for the gallery tab to show a single camera at first. */
export interface GalleryPageArgs {
  readonly camera: CameraInGalleryFilter
}

export const galleryRoute = defineRoute<GalleryPageArgs | undefined>('/home/gallery/', () => import('./gallery_page'), {
  enter: 'none',
  layoutPath: '/home',
})

export interface TrashPageArgs {
  readonly from: 'gallery' | 'account'
}

/** The trash: recently deleted media, to be restored or deleted permanently. */
export const trashRoute = defineRoute<TrashPageArgs>('/home/trash-media', () => import('./trash_page'))

/** The gallery of one camera. It opens from the camera's card, separately from the gallery tab. */
export interface CameraGalleryPageArgs {
  readonly camera: CameraInGalleryFilter
  /** The filter to apply when the gallery opens. Without it, all photos are shown. */
  readonly filter?: FilterModel
  /** Shows large tiles at first, because the user has tapped a large photo. */
  readonly startsWithLargeTiles?: boolean
  /** Whether a notification has opened the page. If so, the badge on the app's icon isn't cleared. */
  readonly isPushed?: boolean
}

export const cameraGalleryRoute = defineRoute<CameraGalleryPageArgs>(
  '/home/inner_gallery/',
  () => import('./camera_gallery_page'),
)

export interface GalleryPickerArgs {
  /** Called with the item that the user has tapped. Call `done` to close the gallery if the item is accepted. */
  readonly onPick: (item: GalleryItemModel, done: () => void) => void
}

/** Lets the user choose a photo, for example as an avatar. The page has its own list and filter. */
export const galleryPickerRoute = defineRoute<GalleryPickerArgs, 'picked'>(
  '/gallery_picker/',
  () => import('./gallery_photo_picker_page'),
)
