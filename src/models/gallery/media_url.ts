import type { GalleryItemModel } from './gallery_item_model'
import { isPanoramic, segmentOffsetForZone } from './panorama'

// Which of an item's files is shown for what. Addresses are as the cloud gives them, whole or without their host.

const present = (urls: readonly string[] | undefined): string[] => urls?.filter(url => url !== '') ?? []

/** The preview pictures of these play as a video once the cloud has its file. */
export function isVideo(item: GalleryItemModel): boolean {
  return item.type === 'cameraVideo' || (item.type === 'animatedThumbnails' && hqUrl(item) !== undefined)
}

/** A few photos in a row, until the cloud has their video. */
export const isSeries = (item: GalleryItemModel): boolean =>
  item.type === 'animatedThumbnails' && !isVideo(item) && item.imageUrls.some(url => url !== '')

/** The file to play, if there is one. */
export function videoUrl(item: GalleryItemModel): string | undefined {
  return hqUrl(item) ?? (item.imageUrls[0] || undefined)
}

/** The picture to show at full size, or that of one part of a panorama. An empty text when it is missing. */
export function mediaUrl(item: GalleryItemModel, index?: number): string {
  const { imageUrls, hqImageUrls, hqPhotoStatus, type } = item
  if (index !== undefined && isPanoramic(item)) {
    return (hqPhotoStatus === 'completed' && hqImageUrls?.[index]) || (imageUrls[index] ?? '')
  }
  return (type === 'cameraPhoto' && hqUrl(item)) || imageUrls[index ?? 0] || (imageUrls[0] ?? '')
}

/** The pictures of a tile, without the missing parts of a panorama. */
export function displayUrls(item: GalleryItemModel, { useThumbnails }: { useThumbnails: boolean }): string[] {
  const thumbnails = useThumbnails ? present(item.thumbnailUrls) : []
  return thumbnails.length > 0 ? thumbnails : present(item.imageUrls)
}

/** The pictures by which a camera shows what it saw last. A video's file is no picture. */
export function previewUrls(item: GalleryItemModel): string[] {
  return present(item.type === 'cameraVideo' ? item.thumbnailUrls : item.imageUrls)
}

/**
 * The picture that a deer's face is cut out of: of a panorama the part that set off the camera, for there it stands. A
 * video's file is no picture. An empty text when there is none.
 */
export function avatarSourceUrl(item: GalleryItemModel): string {
  if (isVideo(item)) return item.thumbnailUrl || item.thumbnailUrls?.[0] || ''
  return (isPanoramic(item) && item.imageUrls[segmentOffsetForZone(item)]) || item.imageUrls[0] || ''
}

/** Whether it is useless to let the browser try a video: none plays these. */
export const isNeverPlayed = (url: string): boolean => /\.avi$/i.test(url.split('?')[0] ?? '')

/** With the dot, for a file that the item is saved as. */
export function downloadExtension(item: GalleryItemModel, url = ''): string {
  if (isVideo(item)) return '.mp4'
  const fileName = url.split('?')[0]?.split('/').at(-1) ?? ''
  const dot = fileName.lastIndexOf('.')
  return dot < 0 ? '.jpeg' : fileName.slice(dot)
}

export function hasHqImage(item: GalleryItemModel): boolean {
  return hqUrl(item) !== undefined || (item.hqPhotoStatus === 'completed' && Boolean(item.hqImageUrl))
}

/** The better version is a 4K picture. */
export const isHqShown = (item: GalleryItemModel): boolean => hasHqImage(item) && item.is4KSupported

export function maxZoomScale(item: GalleryItemModel): number {
  if (isHqShown(item)) return 10
  return hasHqImage(item) ? 6 : 4
}

function hqUrl({ hqPhotoStatus, hqImageUrls }: GalleryItemModel): string | undefined {
  return hqPhotoStatus === 'completed' ? hqImageUrls?.[0] || undefined : undefined
}
