import type { GalleryItemModel, ImageDirection } from './gallery_item_model'

// A panorama is made of parts, one picture each: a 360 has six, one for each zone of the camera's sensors; a 180 has
// three, the zone that set it off between its neighbours. Zones are counted from 1 to 6 around the camera.

/** This model has three sensors only, and its parts are always their zones. */
const threeZoneModel = '528'

/** How the file names of the parts count: by the bit that a part has in the camera's mask. */
const partNumbers = [1, 8, 16, 32, 64, 128]

export const isPanoramic = ({ type }: GalleryItemModel): boolean => type === 'panoramic180' || type === 'panoramic360'

/** The cloud leaves out parts that are missing. Here each gets its place, and an empty text stands for a missing one. */
export function normalizePanoramicSegments(item: GalleryItemModel): GalleryItemModel {
  if (!isPanoramic(item)) return item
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
    const wanted = placeFromUrl(url)
    const at = wanted < count ? wanted : placed.indexOf('')
    if (at >= 0) placed[at] = url
  }
  return placed
}

/** From the number after the first underscore of the file name: ".../photo_16.jpg?..." is the third. */
function placeFromUrl(url: string): number {
  const fileName = url.split('?')[0]?.split('/').at(-1) ?? ''
  const number = Number.parseInt(fileName.split('_')[1] ?? '', 10) || 1
  const at = partNumbers.indexOf(number)
  return at >= 0 ? at : limit(number - 1, 0, 5)
}

/** The zone that a part shows. */
export function zoneOfSegment(item: GalleryItemModel, index: number): number {
  return isPanoramic(item) ? wrapZone(firstVisibleZone(item) + index) : 1
}

export function firstVisibleZone(item: GalleryItemModel): number {
  if (item.type !== 'panoramic180' || hasThreeZones(item)) return 1
  return wrapZone(triggeredZone(item) - 1)
}

/** Keeps a position between zones, such as 2.5, within what the item shows. */
export function clampZonePosition(item: GalleryItemModel, position: number): number {
  if (hasThreeZones(item)) return limit(position, 1, 3)
  if (item.type !== 'panoramic180') return limit(position, 1, 6)
  const first = firstVisibleZone(item)
  const last = wrapZone(first + 2)
  if (first < last) return limit(position, first, last)
  // The item shows zone 6 and zone 1 side by side.
  if (position <= first - 2) return limit(position, 1, last)
  return position < 7 ? Math.max(position, first) : 1
}

/** Where a zone lies in the item, counted in parts from its first; without a zone the one that set it off. */
export function segmentOffsetForZone(item: GalleryItemModel, zone = triggeredZone(item)): number {
  const offset = clampZonePosition(item, zone) - firstVisibleZone(item)
  return limit(offset < 0 ? offset + 6 : offset, 0, item.type === 'panoramic180' ? 2 : 5)
}

/** An item that doesn't know its zone counts as zone 1. */
const triggeredZone = ({ pirZone }: GalleryItemModel): number => pirZone || 1

function hasThreeZones({ device }: GalleryItemModel): boolean {
  return device?.deviceType?.model === threeZoneModel
}

const wrapZone = (zone: number): number => (zone < 1 ? zone + 6 : zone > 6 ? zone - 6 : zone)

function limit(value: number, low: number, high: number): number {
  return Math.min(Math.max(value, low), high)
}
