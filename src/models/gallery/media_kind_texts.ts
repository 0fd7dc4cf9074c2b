import { defineTexts } from '../../kernel/texts'
import type { GalleryItemModel } from './gallery_item_model'
import { isVideo, isVideoShownAsPhotoSeries } from './media_kind_and_quality'
import { isPanorama } from './panorama_parts_and_directions'

const texts = defineTexts({
  photo: 'Photo',
  panorama: 'Panorama',
  video: 'Video',
  videoPreview: 'Video preview',
})

/** Says what an item is, for screen readers. */
export function getMediaKindName(item: GalleryItemModel): string {
  if (isVideo(item)) return texts.video
  if (isVideoShownAsPhotoSeries(item)) return texts.videoPreview
  return isPanorama(item) ? texts.panorama : texts.photo
}
