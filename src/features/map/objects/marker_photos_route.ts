import { route } from '../../../kernel/route'
import type { MarkerImageModel } from '../../../models/map_objects/marker_model'

export interface MarkersGalleryPageArgs {
  readonly images: readonly MarkerImageModel[]
  /** The one to begin with. */
  readonly index: number
}

/** The photos of a marker, each as large as the screen. */
export const markerPhotosRoute = route<MarkersGalleryPageArgs>('/markers_gallery', () => import('./marker_photos_page'))
