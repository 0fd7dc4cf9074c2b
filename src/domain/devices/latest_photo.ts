import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { hasHqImage, isHqShown, isVideo } from '../../models/gallery/media_kind_and_quality'
import { displayUrls, previewUrls } from '../../models/gallery/media_url'
import { toFullImageUrl } from '../../utils/full_image_url'

/** Returns the photo fields of a device, taken from its latest photo or video. */
export function getLatestPhotoDetails(item: GalleryItemModel) {
  const previews = previewUrls(item)
  // Don't use `displayUrls` for videos: if a video has no thumbnails, it would return the video file.
  const thumbnails = item.type === 'cameraVideo' ? previews : displayUrls(item, { useThumbnails: true })
  return {
    imagePaths: previews.map(toFullImageUrl),
    thumbnailPaths: thumbnails.map(toFullImageUrl),
    mediaType: item.type,
    isOnDemandImage: item.isOnDemand,
    isHq: hasHqImage(item),
    is4K: isHqShown(item),
    isVideoContent: item.type === 'cameraVideo' || item.type === 'animatedThumbnails',
    isVideo: isVideo(item),
  }
}

/**
 * The photo fields of a device that has no photo. If the app doesn't know whether a device has photos, these fields are
 * undefined instead.
 */
export const emptyLatestPhotoDetails: Partial<AppCameraModel> = { imagePaths: [], thumbnailPaths: [] }
