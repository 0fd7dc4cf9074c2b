import type { GalleryItemModel } from './gallery_item_model'
import type { ImageDirection } from './photo_compass_direction'

// A panorama consists of parts, one photo each. A 360° panorama has six, one for each motion sensor zone. A 180°
// panorama has three: the zone that triggered it, and its neighbors. Zones are numbered from 1 to 6 around the camera.

/** This camera model has three motion sensor zones instead of six. Its panoramas always show all three zones. */
const threeZoneModel = '528'

/**
 * The file name of each part of a panorama contains one of these numbers. The first number belongs to the first part,
 * and so on.
 */
const partNumbers = [1, 8, 16, 32, 64, 128]

export const isPanorama = ({ type }: GalleryItemModel): boolean => type === 'panoramic180' || type === 'panoramic360'

/**
 * Puts each part of a panorama at its position in the lists of URLs. The server leaves missing parts out, so they get
 * an empty string.
 */
export function normalizePanoramicSegments(item: GalleryItemModel): GalleryItemModel {
  if (!isPanorama(item)) return item
  const count = item.type === 'panoramic180' ? 3 : 6
  const imageUrls = placeParts(item.imageUrls, count)
  const directions = item.imageDirections.values()
  return {
    ...item,
    imageUrls,
    thumbnailUrls: placeParts(item.thumbnailUrls, count),
    colorizedImageUrls: placeParts(item.colorizedImageUrls, count),
    enhancedColorizedImageUrls: placeParts(item.enhancedColorizedImageUrls, count),
    hqImageUrls: placeParts(item.hqImageUrls, count).map((url, at) => (imageUrls[at] === '' ? '' : url)),
    imageDirections: imageUrls.map(
      (url): ImageDirection => (url === '' ? 'unknown' : (directions.next().value ?? 'unknown')),
    ),
  }
}

function placeParts(urls: readonly string[] = [], count: number): string[] {
  const present = urls.filter(url => url !== '')
  if (present.length === count) return present
  const placed = Array<string>(count).fill('')
  for (const url of present) {
    const place = placeFromUrl(url)
    const freePlace = place < count ? place : placed.indexOf('')
    if (freePlace >= 0) placed[freePlace] = url
  }
  return placed
}

/**
 * Returns the index of a panorama's part from the number after the first underscore of its file name. For
 * ".../photo_16.jpg?..." it's 2, since 16 is the third of `partNumbers`.
 */
function placeFromUrl(url: string): number {
  const fileName = url.split('?')[0]?.split('/').at(-1) ?? ''
  const number = Number.parseInt(fileName.split('_')[1] ?? '', 10) || 1
  const at = partNumbers.indexOf(number)
  return at >= 0 ? at : limit(number - 1, 0, 5)
}

/** Returns the number of the motion sensor zone that a part of the panorama shows. */
export function zoneOfSegment(item: GalleryItemModel, index: number): number {
  return isPanorama(item) ? wrapZone(firstVisibleZone(item) + index) : 1
}

export function firstVisibleZone(item: GalleryItemModel): number {
  if (item.type !== 'panoramic180' || hasThreeZones(item)) return 1
  return wrapZone(triggeredZone(item) - 1)
}

/**
 * Limits a position in a panorama to the camera zones that the panorama shows. A position between two zones is a
 * fraction: 2.5 is halfway between zones 2 and 3.
 */
export function clampZonePosition(item: GalleryItemModel, position: number): number {
  if (hasThreeZones(item)) return limit(position, 1, 3)
  if (item.type !== 'panoramic180') return limit(position, 1, 6)
  const first = firstVisibleZone(item)
  const last = wrapZone(first + 2)
  if (first < last) return limit(position, first, last)
  // Zone 1 follows zone 6, and this panorama shows both, such as zones 5, 6 and 1. In this example, positions between
  // 1 and 5 aren't allowed.
  if (position <= first - 2) return limit(position, 1, last)
  return position < 7 ? Math.max(position, first) : 1
}

/** Returns the index of the panorama's part that shows the given motion sensor zone. */
export function segmentOffsetForZone(item: GalleryItemModel, zone = triggeredZone(item)): number {
  const offset = clampZonePosition(item, zone) - firstVisibleZone(item)
  return limit(offset < 0 ? offset + 6 : offset, 0, item.type === 'panoramic180' ? 2 : 5)
}

/** The zone that triggered the camera, or zone 1 if it's unknown. */
const triggeredZone = ({ pirZone }: GalleryItemModel): number => pirZone || 1

function hasThreeZones({ device }: GalleryItemModel): boolean {
  return device?.deviceType?.model === threeZoneModel
}

const wrapZone = (zone: number): number => (zone < 1 ? zone + 6 : zone > 6 ? zone - 6 : zone)

function limit(value: number, low: number, high: number): number {
  return Math.min(Math.max(value, low), high)
}
