import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { isVideo, mediaUrl, previewUrls } from '../../models/gallery/media_url'
import { isPanoramic, segmentOffsetForZone } from '../../models/gallery/panorama'

// Which of an item's files a page shows. An empty text stands where there is none.

/** Of a panorama the part that set off the camera; the cloud may not have that one yet. */
export function wholePicture(item: GalleryItemModel): string {
  if (!isPanoramic(item)) return isVideo(item) ? '' : mediaUrl(item)
  return mediaUrl(item, segmentOffsetForZone(item)) || (item.imageUrls.find(url => url !== '') ?? '')
}

/** The smaller versions, of which the gallery has shown one already. The smallest comes first. */
export function smallPictures(item: GalleryItemModel): readonly string[] {
  const at = isPanoramic(item) ? segmentOffsetForZone(item) : 0
  const previews = previewUrls(item)
  return [item.thumbnailUrls?.[at], item.thumbnailUrl, previews[at], previews[0]].filter(
    url => url !== undefined && url !== '',
  ) as string[]
}
