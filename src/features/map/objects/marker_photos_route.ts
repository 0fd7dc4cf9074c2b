import { defineRoute } from '../../../kernel/route'
import type { MarkerImageModel } from '../../../models/map_objects/marker_photo_model'

export interface MarkersGalleryPageArgs {
  readonly images: readonly MarkerImageModel[]
  /** Index of the photo that is shown first. */
  readonly index: number
}

export const markerPhotosRoute = defineRoute<MarkersGalleryPageArgs>(
  '/markers_gallery',
  () => import('./marker_photos_page'),
)
