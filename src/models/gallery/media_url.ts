import type { GalleryItemModel } from './gallery_item_model'
import { hqUrl, isVideo } from './media_kind_and_quality'
import { isPanorama, segmentOffsetForZone } from './panorama_parts_and_directions'

// Functions that select which URL of a photo or video to use, for example for a gallery tile or for the full-size
// photo. They return the URL as the server has sent it, with or without a host.

const present = (urls: readonly string[] | undefined): string[] => urls?.filter(url => url !== '') ?? []

/**
 * Adds lists of URLs that a response lacks, since it may only contain a single URL. Leaves out panoramas: the URL could
 * belong to any of their parts.
 */
export function fillUrlLists(item: GalleryItemModel): GalleryItemModel {
  if (isPanorama(item)) return item
  return {
    ...item,
    hqImageUrls: listOrSingleUrl(item.hqImageUrls, item.hqImageUrl),
    colorizedImageUrls: listOrSingleUrl(item.colorizedImageUrls, item.colorizedImageUrl),
    enhancedColorizedImageUrls: listOrSingleUrl(item.enhancedColorizedImageUrls, item.enhancedColorizedImageUrl),
  }
}

export function listOrSingleUrl(
  list: readonly string[] | undefined,
  url: string | undefined,
): readonly string[] | undefined {
  if (list?.some(each => each !== '')) return list
  return url ? [url] : undefined
}

export function getVideoUrl(item: GalleryItemModel): string | undefined {
  return hqUrl(item) ?? (item.imageUrls[0] || undefined)
}

/** URL of the full-size photo, or of one part of a panorama. Empty if it's missing. */
export function mediaUrl(item: GalleryItemModel, index?: number): string {
  const { imageUrls, hqImageUrls, hqPhotoStatus, type } = item
  if (index !== undefined && isPanorama(item)) {
    return (hqPhotoStatus === 'completed' && hqImageUrls?.[index]) || (imageUrls[index] ?? '')
  }
  return (type === 'cameraPhoto' && hqUrl(item)) || imageUrls[index ?? 0] || (imageUrls[0] ?? '')
}

/** URLs of the images that a gallery tile shows. If parts of a panorama are missing, only the others are returned. */
export function displayUrls(item: GalleryItemModel, { useThumbnails }: { useThumbnails: boolean }): string[] {
  const thumbnails = useThumbnails ? present(item.thumbnailUrls) : []
  return thumbnails.length > 0 ? thumbnails : present(item.imageUrls)
}

/** URLs for the preview on a camera's card. For a video, its thumbnails. */
export function previewUrls(item: GalleryItemModel): string[] {
  return present(item.type === 'cameraVideo' ? item.thumbnailUrls : item.imageUrls)
}

/**
 * URL of the photo from which a deer's avatar is cropped. For a panorama, it's the part that triggered the camera,
 * since that part shows the deer. Empty if there is no photo.
 */
export function avatarSourceUrl(item: GalleryItemModel): string {
  if (isVideo(item)) return item.thumbnailUrl || item.thumbnailUrls?.[0] || ''
  return (isPanorama(item) && item.imageUrls[segmentOffsetForZone(item)]) || item.imageUrls[0] || ''
}

/** Whether no browser can play this video format. */
export const isUnsupportedVideoUrl = (url: string): boolean => /\.avi$/i.test(url.split('?')[0] ?? '')

/** File extension for the saved item, with its dot. */
export function downloadExtension(item: GalleryItemModel, url = ''): string {
  if (isVideo(item)) return '.mp4'
  const fileName = url.split('?')[0]?.split('/').at(-1) ?? ''
  const dot = fileName.lastIndexOf('.')
  return dot < 0 ? '.jpeg' : fileName.slice(dot)
}
