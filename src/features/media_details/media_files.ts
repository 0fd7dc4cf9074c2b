import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isVideo, mediaUrl, previewUrls } from '../../models/gallery/media_url'
import { isPanoramic, segmentOffsetForZone } from '../../models/gallery/panorama'

// Which of an item's files a page shows. An empty text stands where there is none.

/** Of a panorama the part that set off the camera; the cloud may not have that one yet. */
export function wholePicture(item: GalleryItemModel): string {
  if (!isPanoramic(item)) return isVideo(item) ? '' : mediaUrl(item)
  return mediaUrl(item, segmentOffsetForZone(item)) || (item.imageUrls.find(url => url !== '') ?? '')
}

/** The small picture that the gallery has shown already, to be there at once. */
export function smallPicture(item: GalleryItemModel): string {
  const at = isPanoramic(item) ? segmentOffsetForZone(item) : 0
  return item.thumbnailUrls?.[at] || item.thumbnailUrl || previewUrls(item)[0] || ''
}
