import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { displayUrls, hasHqImage, isHqShown, isVideo, previewUrls } from '../../models/gallery/media_url'
import { toFullImageUrl } from '../../utils/full_image_url'

/** What a device's record tells of the last thing that it saw. */
export function latestPicture(item: GalleryItemModel, hasShortUrls: boolean) {
  const whole = (urls: readonly string[]) => urls.map(url => toFullImageUrl(hasShortUrls, url))
  const previews = previewUrls(item)
  return {
    imagePaths: whole(previews),
    // Without thumbnails a video would show its own file.
    thumbnailPaths: whole(item.type === 'cameraVideo' ? previews : displayUrls(item, { useThumbnails: true })),
    mediaType: item.type,
    isOnDemandImage: item.isOnDemand,
    isHq: hasHqImage(item),
    is4K: isHqShown(item),
    isVideoContent: item.type === 'cameraVideo' || item.type === 'animatedThumbnails',
    isVideo: isVideo(item),
  }
}

/** Another thing than not to know of one. */
export const noPicture: Partial<AppCameraModel> = { imagePaths: [], thumbnailPaths: [] }
